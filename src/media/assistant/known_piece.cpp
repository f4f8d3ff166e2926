#include "media/assistant/known_piece.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/projects.h"
#include "domain/records/claims.h"
#include "domain/records/pieces.h"
#include "domain/records/profiles.h"
#include "domain/records/sessions.h"
#include "domain/script_text.h"
#include "domain/scripts.h"
#include "domain/sessions/transcripts.h"
#include "domain/spanish/spoken/overlap.h"
#include "domain/spanish/spoken/topics.h"
#include "domain/time_ranges.h"
#include "domain/vocabulary.h"
#include "media/assistant/cut_out.h"
#include "media/edls/citations.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;
constexpr std::size_t LONGEST_SCRIPT = 6000;
constexpr std::size_t LONGEST_QUOTE = 300;
constexpr std::size_t MOST_QUOTES = 3;

std::string sentence_text(const TranscriptSegment& segment, const std::vector<SpokenWord>& words)
{
    if (segment.words.empty() ? words.size() == text::split_white_space(segment.text).size()
                              : words.size() == segment.words.size())
        return std::string(text::trim(segment.text));
    // What was cut out of a sentence is not to be told to anybody.
    std::vector<std::string_view> left;
    for (const SpokenWord& word : words)
        if (const std::string_view text = text::trim(word.text); !text.empty())
            left.push_back(text);
    return text::join(left, " ");
}

std::vector<PieceSentence> sentences_of(const Stretches& stretches, const TimecodedTranscript& transcript)
{
    std::vector<PieceSentence> sentences;
    for (std::size_t index = 0; index < transcript.segments.size(); ++index) {
        const TranscriptSegment& segment = transcript.segments[index];
        auto words = words_in_piece(stretches, segment);
        std::string text = sentence_text(segment, words);
        if (words.empty() || text.empty())
            continue;
        const SpokenWord& first = words.front();
        const SpokenWord& last = words.back();
        sentences.push_back(
            {.id = {},
             .text = std::move(text),
             .segment = index,
             .piece = {first.piece.start_ns, std::max(last.piece.end_ns, first.piece.start_ns + 1)},
             .session = {first.session.start_ns, last.session.end_ns}});
        sentences.back().words = std::move(words);
    }
    std::ranges::stable_sort(sentences, {},
                             [](const PieceSentence& sentence) { return sentence.piece.start_ns; });
    for (std::size_t index = 0; index < sentences.size(); ++index)
        sentences[index].id = fmt::format("s{}", index + 1);
    return sentences;
}

std::vector<std::int64_t> cuts_of(const Stretches& stretches)
{
    std::vector<std::int64_t> cuts;
    for (std::size_t index = 1; index < stretches.size(); ++index) {
        const std::int64_t start = stretches[index].timeline.start_ns;
        if (std::abs(start - stretches[index - 1].timeline.end_ns) <= 2 * MILLISECOND)
            cuts.push_back(start);
    }
    return cuts;
}

std::vector<TimeRange> removed_between(Stretches stretches)
{
    std::ranges::stable_sort(stretches, {},
                             [](const timeline::Stretch& stretch) { return stretch.source.start_ns; });
    std::vector<TimeRange> removed;
    for (std::size_t index = 1; index < stretches.size(); ++index) {
        const TimeRange gap = {stretches[index - 1].source.end_ns, stretches[index].source.start_ns};
        if (ranges::length(gap) > MILLISECOND)
            removed.push_back(gap);
    }
    return removed;
}

std::vector<PieceMarker> markers_of(const Stretches& stretches, const RecordingSession& session)
{
    std::vector<PieceMarker> markers;
    for (const SessionMarker& marker : session.markers)
        if (!text::trim(marker.label).empty())
            if (const auto time = timeline::piece_time(stretches, marker.at_ns))
                markers.push_back({*time, marker.label});
    std::ranges::stable_sort(markers, {}, &PieceMarker::at_ns);
    return markers;
}

std::vector<std::size_t> topics_of(const KnownPiece& piece, const RecordingSession& session)
{
    if (piece.sentences.empty())
        return {};
    std::vector<const TranscriptSegment*> segments;
    for (const PieceSentence& sentence : piece.sentences)
        segments.push_back(&piece.transcript->segments[sentence.segment]);
    return spoken::topic_starts(segments, session.markers);
}

// Those of the piece and of its script, the oldest first.
std::vector<Claim> claims_of(Queries& database, const EditDecisionList& edl,
                             const std::optional<ContentPiece>& piece)
{
    auto claims = store::list_by<Claim>(database, "piece_id", edl.piece_id);
    if (piece && piece->script_id)
        for (Claim& claim : store::list_by<Claim>(database, "script_id", *piece->script_id))
            if (std::ranges::find(claims, claim.id, &Claim::id) == claims.end())
                claims.push_back(std::move(claim));
    std::ranges::stable_sort(claims, {},
                             [](const Claim& claim) { return std::tie(claim.created_at, claim.id); });
    return claims;
}

// Finds what a claim says in the transcript.
class ClaimPlaces
{
public:
    explicit ClaimPlaces(const KnownPiece& piece) : piece(piece), said(texts_of(piece.sentences)) {}

    LinkedClaim locate(const Claim& claim) const
    {
        LinkedClaim found = {.id = claim.id, .text = claim.text, .piece = {}};
        const auto session = claim.media_time_range ? claim.media_time_range : sentence_with(claim.text);
        if (!session)
            return found;
        const auto start = place(session->start_ns, *session);
        const auto end = place(session->end_ns, *session);
        if (start && end && *start < *end)
            found.piece = TimeRange{*start, *end};
        else
            found.was_cut = true;
        return found;
    }

private:
    static std::vector<std::string_view> texts_of(const std::vector<PieceSentence>& sentences)
    {
        std::vector<std::string_view> texts;
        for (const PieceSentence& sentence : sentences)
            texts.push_back(sentence.text);
        return texts;
    }

    std::optional<TimeRange> sentence_with(std::string_view text) const
    {
        constexpr double ENOUGH = 0.7;
        const auto shares = said.shares(text);
        const auto best = std::max_element(shares.rbegin(), shares.rend());
        if (best == shares.rend() || *best < ENOUGH)
            return {};
        return piece.sentences[static_cast<std::size_t>(shares.rend() - best) - 1].session;
    }

    // An edge that was cut away lies where the middle of the claim lies.
    std::optional<std::int64_t> place(std::int64_t time, const TimeRange& session) const
    {
        const auto found = edge_in_piece(piece.stretches, time);
        return found ? found : edge_in_piece(piece.stretches, ranges::midpoint(session));
    }

    const KnownPiece& piece;
    const spoken::SaidTexts said;
};

std::vector<LinkedSource> sources_of(Queries& database, const KnownPiece& piece,
                                     const std::vector<Claim>& claims, const CutOut& cut_out)
{
    std::vector<LinkedSource> sources;
    const auto find = [&](const std::string& id) {
        return std::ranges::find(sources, id, [](const LinkedSource& linked) { return linked.source.id; });
    };
    for (const Claim& claim : claims)
        for (const ClaimLink& link : claim.links)
            if (find(link.source_id) == sources.end())
                if (auto source = store::find<SourceRecord>(database, link.source_id)) {
                    std::string label = citation_label(*source);
                    sources.push_back({.id = fmt::format("f{}", sources.size() + 1),
                                       .source = std::move(*source),
                                       .label = std::move(label),
                                       .quotes = {},
                                       .claims = {}});
                }
    if (sources.empty())
        return sources;

    const ClaimPlaces places(piece);
    for (const Claim& claim : claims) {
        std::optional<LinkedClaim> located;
        for (const ClaimLink& link : claim.links) {
            if (const auto linked = find(link.source_id); linked != sources.end()) {
                if (!located) {
                    located = places.locate(claim);
                    located->was_cut = located->was_cut || cut_out.is_told_by(claim.text);
                }
                if (linked->claims.empty() || linked->claims.back().id != claim.id)
                    linked->claims.push_back(*located);
            }
            if (!link.evidence_span_id)
                continue;
            const auto span = store::find<EvidenceSpan>(database, *link.evidence_span_id);
            const auto quoted = span ? find(span->source_id) : sources.end();
            if (quoted == sources.end() || !span->quote_verified || quoted->quotes.size() >= MOST_QUOTES)
                continue;
            std::string quote(text::first_characters(span->quote, LONGEST_QUOTE));
            if (std::ranges::find(quoted->quotes, quote) == quoted->quotes.end())
                quoted->quotes.push_back(std::move(quote));
        }
    }
    return sources;
}

void read_author(AppContext& context, KnownPiece& piece)
{
    const auto profile = store::find<BrandProfile>(context, projects::current_identity(context.database).id);
    if (!profile)
        return;
    piece.author = text::trim(profile->full_name);
    const std::string_view title = text::trim(profile->professional_title);
    const std::string_view subtitle = title.empty() ? text::trim(profile->specialty) : title;
    if (!subtitle.empty())
        piece.author_subtitle = subtitle;
}

std::optional<std::string> script_of(Queries& database, const std::optional<ContentPiece>& piece,
                                     const CutOut& cut_out)
{
    const auto script =
        piece && piece->script_id ? store::find<Script>(database, *piece->script_id) : std::nullopt;
    const std::string text = script ? cut_out.without(scripts::text_with_titles(*script)) : "";
    if (text::trim(text).empty())
        return {};
    return std::string(text::first_characters(text, LONGEST_SCRIPT));
}

}

KnownPiece know_piece(AppContext& context, EditDecisionList edl)
{
    KnownPiece piece;
    piece.edl = std::move(edl);
    piece.stretches = timeline::stretches(piece.edl);
    piece.cuts = cuts_of(piece.stretches);
    piece.removed = removed_between(piece.stretches);
    const auto session = store::get<RecordingSession>(context, piece.edl.session_id);
    piece.markers = markers_of(piece.stretches, session);
    piece.transcript = sessions::latest_transcript(context, session.id);
    if (piece.transcript)
        piece.sentences = sentences_of(piece.stretches, *piece.transcript);
    piece.topics = topics_of(piece, session);

    const CutOut cut_out(piece.stretches, piece.transcript);
    // It is often the first sentence.
    if (cut_out.is_told_by(piece.edl.title))
        piece.edl.title = "sin título";
    const auto content = store::find<ContentPiece>(context, piece.edl.piece_id);
    piece.script = script_of(context, content, cut_out);
    piece.sources = sources_of(context, piece, claims_of(context, piece.edl, content), cut_out);
    read_author(context, piece);
    piece.terms = load_vocabulary(context).terms;
    piece.has_screen =
        std::ranges::any_of(timeline::items<MediaItem>(piece.edl, timeline::Hidden::INCLUDED),
                            [](const auto& media) { return media.track.kind == EdlTrackKind::SCREEN; });
    return piece;
}

void add_screen(AppContext& context, KnownPiece& piece, std::optional<ScreenMap> known)
{
    const bool shows_screen = std::ranges::any_of(piece.edl.tracks, [](const EdlTrack& track) {
        return track.kind == EdlTrackKind::SCREEN && !track.items.empty();
    });
    if (!shows_screen)
        return;
    piece.screen = known ? std::move(*known) : screen_map(context, piece.edl);
    if (piece.screen.note)
        piece.notes.push_back(*piece.screen.note);
    piece.notes.emplace_back("En la pantalla, el asistente solo conoce el texto leído en este equipo y los "
                             "clics registrados: conviene revisar cada resaltado y cada encuadre.");
}

}
