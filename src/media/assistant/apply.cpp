#include "media/assistant/apply.h"

#include "core/error.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/sessions/timeline.h"
#include "domain/time_ranges.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/reading.h"
#include "media/assistant/moments.h"
#include "media/edls/citations.h"
#include "media/edls/screen.h"
#include "media/edls/validation.h"

#include <algorithm>
#include <cmath>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;
constexpr std::int64_t SECOND = 1'000 * MILLISECOND;

// Why a proposal is left out. The user reads it.
struct Skipped {
    std::string reason;
};

[[noreturn]] void skip_as_gone()
{
    throw Skipped{"Ese tramo ya no está en la pieza (se ha cortado o movido)."};
}

// Proposals come from outside: the difference of any two numbers may be none.
bool is_range(const TimeRange& range)
{
    return 0 <= range.start_ns && range.start_ns <= range.end_ns;
}

// Those that change the length of the piece.
bool is_structural(const AssistantProposal& proposal)
{
    const auto* card = std::get_if<ContextCardParams>(&proposal.params);
    return std::holds_alternative<CutParams>(proposal.params) ||
           (card && card->variant == ContextCardVariant::FULL);
}

// The later moments first, so that none is moved before its turn.
std::vector<const AssistantProposal*> in_order(const std::vector<AssistantProposal>& proposals)
{
    std::vector<const AssistantProposal*> ordered;
    for (const AssistantProposal& proposal : proposals)
        ordered.push_back(&proposal);
    const auto structural = std::ranges::stable_partition(
        ordered, [](const AssistantProposal* proposal) { return !is_structural(*proposal); });
    std::ranges::stable_sort(structural, std::ranges::greater(), [](const AssistantProposal* proposal) {
        return proposal->session_range.start_ns;
    });
    return ordered;
}

std::vector<Keyframe> still(std::int64_t at, double value)
{
    return {{at, value, Easing::LINEAR}};
}

ZoomItem zoom_to(const TimeRange& range, double scale, double center_x, double center_y,
                 std::int64_t longest_ramp)
{
    const auto [start, end] = range;
    const std::int64_t ramp = std::min(ranges::length(range) / 3, longest_ramp);
    return {.scale = {{start, 1, Easing::EASE_IN_OUT},
                      {start + ramp, scale, Easing::HOLD},
                      {end - ramp, scale, Easing::EASE_IN_OUT},
                      {end, 1, Easing::LINEAR}},
            .center_x = still(start, center_x),
            .center_y = still(start, center_y),
            .needs_manual_review = true};
}

class Applying
{
public:
    Applying(AppContext& context, EditDecisionList list)
        : context(context), session(store::get<RecordingSession>(context, list.session_id)),
          screen(sessions::screen_size(session).value_or(Frame{1920, 1080})), edl(std::move(list))
    {
        edl.duration_ns = timeline::duration_ns(edl);
        check_list(edl, session);
    }

    void apply(const AssistantProposal& proposal)
    {
        EditDecisionList before = edl;
        try {
            if (static_cast<std::size_t>(proposal.kind) != proposal.params.index())
                throw Skipped{"Los parámetros no corresponden al tipo de propuesta."};
            stretches = timeline::stretches(edl);
            place = place_of(proposal);
            std::visit([&](const auto& params) { edit(proposal, params); }, proposal.params);
            edl.duration_ns = timeline::duration_ns(edl);
            check_list(edl, session);
            result.applied.push_back(proposal.id);
            return;
        } catch (const Skipped& skipped) {
            skip(proposal, skipped.reason);
        } catch (const AppError& failure) {
            // What this one does wrong is no reason to lose the others.
            skip(proposal, failure.message);
        }
        edl = std::move(before);
    }

    AssistantApplyResult finish()
    {
        result.edl = std::move(edl);
        return std::move(result);
    }

private:
    void skip(const AssistantProposal& proposal, const std::string& reason)
    {
        result.skipped.push_back({.kind = std::string(to_text(proposal.kind)),
                                  .rule = "NOT_APPLICABLE",
                                  .reason = reason,
                                  .summary = proposal.summary,
                                  .range = proposal.range});
    }

    TimeRange place_of(const AssistantProposal& proposal) const
    {
        const auto [session_start, session_end] = proposal.session_range;
        if (!is_range(proposal.session_range))
            skip_as_gone();
        // Where a stretch ends there is nothing left of what began there; only a transition still has its
        // place.
        const auto start = proposal.kind == AssistantOpKind::TRANSITION
                               ? edge_in_piece(stretches, session_start)
                               : timeline::piece_time(stretches, session_start);
        if (!start)
            skip_as_gone();
        const auto mapped = edge_in_piece(stretches, session_end);
        const std::int64_t length =
            is_range(proposal.range) ? std::min(ranges::length(proposal.range), edl.duration_ns) : 0;
        const std::int64_t end = mapped && *mapped > *start ? *mapped : *start + length;
        return {*start, std::max(std::min(end, edl.duration_ns), *start + 1)};
    }

    void add(EdlTrackKind track, const TimeRange& range, EdlItemKind kind)
    {
        timeline::add_item(timeline::track_of(edl, track), timeline::new_item(range, std::move(kind)));
    }

    void edit(const AssistantProposal&, const ChapterParams& chapter)
    {
        const std::int64_t end = std::min(place.start_ns + 2'500 * MILLISECOND, edl.duration_ns);
        add(EdlTrackKind::MARKERS, {place.start_ns, std::max(end, place.start_ns + 1)},
            TitleItem{chapter.title, {}, chapter.show_label ? "CHAPTER_LABEL" : "CHAPTER"});
    }

    void edit(const AssistantProposal& proposal, const TransitionParams& transition)
    {
        const std::int64_t length = transition.duration_ms * MILLISECOND;
        const std::int64_t piece = edl.duration_ns;
        TimeRange range = {std::max<std::int64_t>(place.start_ns - length / 2, 0),
                           std::min(place.start_ns + length / 2, piece)};
        if (proposal.range.start_ns == 0)
            range = {0, std::min(length, piece)};
        else if (place.start_ns >= piece - 50 * MILLISECOND)
            range = {std::max<std::int64_t>(piece - length, 0), piece};
        add(EdlTrackKind::TRANSITIONS, range, TransitionItem{transition.style, transition.duration_ms});
    }

    void edit(const AssistantProposal&, const ContextCardParams& card)
    {
        TitleItem title = {card.title, {}, "CONTEXT_CARD_SIDE"};
        if (!text::trim(card.body).empty())
            title.subtitle = card.body;
        if (card.variant == ContextCardVariant::FULL) {
            title.style = "CONTEXT_CARD";
            const std::int64_t length = std::clamp<std::int64_t>(card.duration_ns, 0, 60 * SECOND);
            // The gap may open a little beside the sentence, and the card fills it.
            const std::int64_t start =
                timeline::insert_gap(edl, place.start_ns, length, timeline::LockedTracks::MOVE);
            place = {start, start + length};
        }
        add(EdlTrackKind::TITLES, place, std::move(title));
    }

    void edit(const AssistantProposal&, const SubtitleEmphasisParams& emphasis)
    {
        add(EdlTrackKind::SUBTITLES, place, SubtitleEmphasisItem{emphasis.words});
    }

    void edit(const AssistantProposal&, const CitationLabelParams& citation)
    {
        const auto source = store::find<SourceRecord>(context, citation.source_id);
        if (!source)
            throw Skipped{"Esa fuente ya no está en tu biblioteca."};
        add(EdlTrackKind::CITATIONS, place,
            CitationItem{source->id, citation.claim_id, citation_label(*source)});
    }

    void edit(const AssistantProposal&, const ZoomEmphasisParams& zoom)
    {
        add(EdlTrackKind::OVERLAYS, place,
            zoom_to(place, std::clamp(zoom.scale, 1.0, 1.5), 0.5, 0.45, 400 * MILLISECOND));
    }

    void edit(const AssistantProposal& proposal, const CutParams&)
    {
        const std::int64_t length = ranges::length(place);
        const std::int64_t recorded = ranges::length(proposal.session_range);
        if (length > recorded + 5 * MILLISECOND || recorded > length + 5 * MILLISECOND)
            skip_as_gone();
        if (edl.duration_ns - length < SECOND)
            throw Skipped{"El corte dejaría la pieza sin contenido."};
        timeline::cut(edl, place);
    }

    void edit(const AssistantProposal&, const LowerThirdParams& name)
    {
        add(EdlTrackKind::TITLES, place, TitleItem{name.text, name.subtitle, "LOWER_THIRD"});
    }

    NormRect seen_region(const NormRect& region) const
    {
        const auto seen = rect_in_frame(edl, place.start_ns, screen, region);
        if (!seen)
            throw Skipped{"Esa zona de la pantalla no se ve en el encuadre actual de la pieza."};
        return *seen;
    }

    void edit(const AssistantProposal&, const RegionHighlightParams& highlight)
    {
        const NormRect seen = seen_region(highlight.region);
        const double x = std::max(seen.x - 0.006, 0.0);
        const double y = std::max(seen.y - 0.008, 0.0);
        const double right = std::min(seen.x + seen.w + 0.006, 1.0);
        const double bottom = std::min(seen.y + seen.h + 0.008, 1.0);
        const std::int64_t at = place.start_ns;
        add(EdlTrackKind::OVERLAYS, place,
            RegionHighlightItem{.x = still(at, x),
                                .y = still(at, y),
                                .w = still(at, std::max(right - x, 0.01)),
                                .h = still(at, std::max(bottom - y, 0.01)),
                                .focus = highlight.focus,
                                .dim_opacity = 0.55,
                                .color = {},
                                .needs_manual_review = true});
    }

    void edit(const AssistantProposal&, const SectionFrameParams& frame)
    {
        const NormRect seen = seen_region(frame.region);
        add(EdlTrackKind::OVERLAYS, place,
            zoom_to(place, framing_scale(seen), seen.x + seen.w / 2, seen.y + seen.h / 2, 350 * MILLISECOND));
    }

    AppContext& context;
    const RecordingSession session;
    const Frame screen;
    EditDecisionList edl;
    Stretches stretches;
    // Of the proposal whose turn it is.
    TimeRange place;
    AssistantApplyResult result;
};

}

double framing_scale(const NormRect& region)
{
    const double fitting = std::min(0.5 / std::max(region.w, 0.01), 0.5 / std::max(region.h, 0.01));
    return std::round(std::clamp(fitting, 1.25, 2.2) * 100) / 100;
}

AssistantApplyResult apply_proposals(AppContext& context, const AssistantApplyArgs& args)
{
    if (args.proposals.empty())
        throw AppError::invalid_input("No hay propuestas que aplicar.");
    Applying applying(context, args.edl);
    for (const AssistantProposal* proposal : in_order(args.proposals))
        applying.apply(*proposal);
    return applying.finish();
}

}
