/*
 * Gathers the state against which operations are checked and holds the steps their rules share.
 * Reviewing reads the enabled items of the timeline once; rules then read its lists and add to
 * them, so an accepted operation can make a later one fail. Times go from milliseconds through
 * range_of to nanoseconds, then to the nearest sentence or word anchor, which has a place in the
 * piece and one in the session. A time that can't be used ends in a thrown Refusal; what passes is
 * packed by propose.
 */
#include "media/assistant/reviewing.h"

#include "core/id.h"
#include "core/text.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/time_ranges.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::media
{

namespace
{

void note(Reviewing& review, const TimeRange& range, const TitleItem& title)
{
    if (title.style == "CHAPTER" || title.style == "CHAPTER_LABEL")
        review.chapters.push_back(range.start_ns);
    else if (title.style == "CONTEXT_CARD" || title.style == "CONTEXT_CARD_SIDE")
        review.cards.push_back(range.start_ns);
    else if (title.style == "LOWER_THIRD")
        review.has_lower_third = true;
}

}

// The piece is held by reference, so it must outlive the review.
Reviewing::Reviewing(const KnownPiece& piece) : piece(piece), duration(piece.edl.duration_ns), anchors(piece)
{
    for (const EdlTrack& track : piece.edl.tracks)
        for (const EdlItem& item : track.items) {
            // A disabled item must not count: a switched-off card would otherwise block new ones
            // within 20 seconds of it.
            if (!item.enabled)
                continue;
            if (const auto* title = std::get_if<TitleItem>(&item.kind))
                note(*this, item.timeline, *title);
            else if (std::holds_alternative<TransitionItem>(item.kind))
                transitions.push_back(ranges::midpoint(item.timeline));
            else if (std::holds_alternative<ZoomItem>(item.kind))
                zooms.push_back(item.timeline);
            else if (std::holds_alternative<SubtitleEmphasisItem>(item.kind))
                emphases.push_back(item.timeline);
            else if (std::holds_alternative<RegionHighlightItem>(item.kind))
                highlights.push_back(item.timeline);
            else if (const auto* citation = std::get_if<CitationItem>(&item.kind))
                citations.push_back({citation->source_id, item.timeline});
        }
}

std::optional<std::int64_t> to_time(double milliseconds)
{
    // Far beyond every piece, and far from where numbers end.
    constexpr double MOST = 1e12;
    if (!std::isfinite(milliseconds))
        return {};
    // Clamped before the multiplication: 1e12 ms becomes 1e18 ns, which still fits in 64 bits,
    // while a larger number could overflow in llround.
    return std::llround(std::clamp(milliseconds, -MOST, MOST) * MILLISECOND);
}

// Without an end the operation is a point at its start, which passes only with MAY_BE_NOTHING. A
// reversed interval is refused in both modes.
TimeRange range_of(std::int64_t duration, const Operation& operation, Length length)
{
    if (!operation.start_ms)
        throw Refusal{"INVALID_PARAMS", "La operación no indica su intervalo de tiempo."};
    const auto start = to_time(*operation.start_ms);
    const auto end = to_time(operation.end_ms.value_or(*operation.start_ms));
    if (!start || !end)
        throw Refusal{"INVALID_PARAMS", "El intervalo de tiempo no es un número válido."};
    const bool is_long_enough = *end > *start || (*end == *start && length == Length::MAY_BE_NOTHING);
    // The end may run over by 50 ms and is cut back below: in a piece of 60'000 ms an end at
    // 60'030 is returned as 60'000, and one at 60'051 is refused.
    if (*start < 0 || *start > duration || *end > duration + 50 * MILLISECOND || !is_long_enough)
        throw Refusal{"TIME_OUT_OF_RANGE",
                      fmt::format("El intervalo {}–{} queda fuera de la pieza (dura {}).", clock(*start),
                                  clock(*end), clock(duration))};
    return {*start, std::min(*end, duration)};
}

// Only the start is used, but the whole range is checked, so a bad end is refused here too.
Anchor sentence_start_of(const Reviewing& review, const Operation& operation)
{
    const std::int64_t wanted = range_of(review.duration, operation, Length::MAY_BE_NOTHING).start_ns;
    const auto anchor = review.anchors.sentence_starts.nearest(wanted);
    if (!anchor)
        throw Refusal{
            "TIME_NOT_ALIGNED",
            fmt::format("El instante {} no coincide con el inicio de ninguna frase.", clock(wanted))};
    return *anchor;
}

Span words_of(const Reviewing& review, const Operation& operation)
{
    const TimeRange wanted = range_of(review.duration, operation, Length::NEEDED);
    const auto aligned = [](const Anchors& anchors, std::int64_t time, std::string_view edge) {
        const auto anchor = anchors.nearest(time);
        if (!anchor)
            throw Refusal{
                "TIME_NOT_ALIGNED",
                fmt::format("El {} ({}) no coincide con el límite de ninguna palabra.", edge, clock(time))};
        return *anchor;
    };
    const Anchor start = aligned(review.anchors.word_starts, wanted.start_ns, "inicio");
    const Anchor end = aligned(review.anchors.word_ends, wanted.end_ns, "final");
    // Matching moves both edges, so their order is checked again, in the session as well as in the
    // piece: edges from different stretches may stand the other way round in the recording.
    if (start.piece_ns >= end.piece_ns || start.session_ns >= end.session_ns)
        throw Refusal{"TIME_OUT_OF_RANGE", "El intervalo queda vacío o cruza un corte ya hecho."};
    return {{start.piece_ns, end.piece_ns}, {start.session_ns, end.session_ns}};
}

TimeRange in_recording(const Reviewing& review, const TimeRange& range, std::int64_t session_start)
{
    // The end may have no place in the recording, or one that isn't after the start. Then the
    // length in the piece is added to the start.
    const auto end = end_in_recording(review.piece.stretches, range.end_ns);
    return {session_start, end && *end > session_start ? *end : session_start + ranges::length(range)};
}

AssistantProposal propose(const Operation& operation, const Span& span, std::string summary,
                          AssistantParams params)
{
    // The kind is the position of the type in AssistantParams, so its alternatives and the
    // enumerators of AssistantOpKind must keep the same order.
    const auto kind = static_cast<AssistantOpKind>(params.index());
    return {.id = new_id(),
            .kind = kind,
            .range = span.piece,
            .session_range = span.session,
            .summary = std::move(summary),
            .rationale = clean(operation.reason, 240),
            .params = std::move(params),
            .needs_manual_review = kind == AssistantOpKind::ZOOM_EMPHASIS ||
                                   kind == AssistantOpKind::REGION_HIGHLIGHT ||
                                   kind == AssistantOpKind::SECTION_FRAME};
}

std::vector<std::string> unspoken_figures(Reviewing& review, std::string_view text)
{
    // Read once per review and kept. Only the sentences of the piece count here, not the linked
    // sources that check_card also accepts.
    if (!review.spoken_amounts) {
        review.spoken_amounts.emplace();
        for (const PieceSentence& sentence : review.piece.sentences)
            std::ranges::move(read_amounts(sentence.text), std::back_inserter(*review.spoken_amounts));
    }
    return unsupported_figures(text, *review.spoken_amounts);
}

std::vector<std::string> missing(std::vector<std::string> items, const std::vector<std::string>& from)
{
    std::erase_if(items,
                  [&](const std::string& item) { return std::ranges::find(from, item) != from.end(); });
    return items;
}

std::vector<std::string> numbers_missing(std::string_view text, std::string_view from)
{
    auto numbers = missing(spoken::plain_words(text), spoken::plain_words(from));
    // Only numbers spelled out are left. Words with digits are dropped, and so is "uno", which in
    // Spanish is also a pronoun.
    std::erase_if(numbers, [](const std::string& word) {
        return spoken::has_digit(word) || word == "uno" ||
               !(spoken::is_number(word) || spoken::is_one_of(word, spoken::NUMBER_WORDS));
    });
    return numbers;
}

std::string clean(const std::optional<std::string>& text, std::size_t longest)
{
    // The copy into a std::string must happen in this same expression, because first_characters
    // gives a view of the joined text, which is gone at its end.
    return std::string(
        text::first_characters(text::join(text::split_white_space(text.value_or("")), " "), longest));
}

std::string clock(std::int64_t time)
{
    // Negative times show as 0:00, and minutes don't turn into hours: 3'725.9 s gives 62:05.
    const std::int64_t seconds = std::max<std::int64_t>(time, 0) / SECOND;
    return fmt::format("{}:{:02}", seconds / 60, seconds % 60);
}

std::string quote(std::string_view text)
{
    const std::string_view start = text::first_characters(text, 80);
    return fmt::format("«{}{}»", start, start.size() < text.size() ? "…" : "");
}

std::optional<std::string_view> phrase_in(std::string_view text, std::span<const std::string_view> phrases)
{
    const std::string normalized = spoken::plain_sentence(text);
    // The order of the table decides, not the place in the text. The result views the caller's
    // phrase, which must outlive it.
    for (const std::string_view& phrase : phrases)
        if (spoken::contains_phrase(normalized, {&phrase, 1}))
            return phrase;
    return {};
}

}
