/*
 * Judges a proposed cut and either returns a proposal for it or throws a Refusal with a rule code
 * and a message for the user. The words pointed at become a span with times both in the piece and
 * in the recording; its size is checked first, then its meaning. Meaning is tested sentence by
 * sentence, with a word counted as cut when its middle lies inside a cut in recording time. The
 * new cut is tested alone and then together with the cuts accepted earlier in the same review. It
 * joins that list only once every check has passed, so the order of proposals matters.
 */
#include "core/text.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/safety.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/time_ranges.h"
#include "media/assistant/reviewing.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace vellamor::media
{

namespace
{

// Besides doubts.
constexpr std::string_view CAUTIONS[] = {
    "con cautela",      "con precaucion",   "precaucion",          "cuidado",        "consulta",
    "consultar",        "individualizarse", "individualizar",      "no sustituye",   "en algunos casos",
    "efectos adversos", "contraindicado",   "efectos secundarios", "contraindicada", "riesgo"};

using Cuts = std::vector<TimeRange>;

// The cuts must be in recording time, because the word's session range is compared and not its
// piece range. Using the middle means that a cut which shaves the edge of a word leaves it in,
// while one that covers more than half of it takes it.
bool is_cut(const SpokenWord& word, const Cuts& cuts)
{
    return std::ranges::any_of(
        cuts, [&](const TimeRange& cut) { return ranges::contains(cut, ranges::midpoint(word.session)); });
}

// From the first word up to the next one that stays, so that the pause goes too. Where silences are cut, that
// one lies in another stretch of the recording: the cut ends with the stretch of its last word.
Span extent_of(const KnownPiece& piece, const TimeRange& aligned)
{
    // A pause longer than this isn't taken along. With the words ending at 10.0 s, a next word at
    // 11.2 s moves the end of the cut to 11.2 s, but one at 12.0 s leaves it at 10.0 s.
    constexpr std::int64_t LONGEST_PAUSE = 1'500 * MILLISECOND;
    const SpokenWord* last = nullptr;
    // Stays at the maximum when no word follows, which fails the pause test below and leaves the
    // cut ending where its words end.
    std::int64_t next = std::numeric_limits<std::int64_t>::max();
    for (const PieceSentence& sentence : piece.sentences)
        for (const SpokenWord& word : sentence.words) {
            if (ranges::contains(aligned, ranges::midpoint(word.piece)))
                last = &word;
            // The millisecond of slack lets a word that begins a hair before the aligned end still
            // count as the next one; the cut then ends at that word's start.
            if (word.piece.start_ns >= aligned.end_ns - MILLISECOND)
                next = std::min(next, word.piece.start_ns);
        }
    Span span = {{aligned.start_ns, next <= aligned.end_ns + LONGEST_PAUSE ? next : aligned.end_ns}, {}};
    // A stretch is found by its source, in recording time, but the end is limited by its timeline,
    // in piece time. When no word falls inside the range, nothing is limited.
    for (const timeline::Stretch& stretch : piece.stretches)
        if (last && ranges::contains(stretch.source, ranges::midpoint(last->session)))
            span.piece.end_ns = std::min(span.piece.end_ns, stretch.timeline.end_ns);

    const auto session_start = timeline::session_time(piece.stretches, span.piece.start_ns);
    const auto session_end = end_in_recording(piece.stretches, span.piece.end_ns);
    // Both ends need a place in the recording, since the checks on meaning and the list of
    // accepted cuts work with recording times.
    if (!session_start || !session_end)
        throw Refusal{"TIME_OUT_OF_RANGE", "El corte no cae sobre material de la pieza."};
    span.session = {*session_start, *session_end};
    return span;
}

// Throws when the span holds an earlier cut or takes too much of the piece.
void check_extent(const Reviewing& review, const Span& span)
{
    // Material without gaps lasts the same in the piece as in the recording, give or take 5 ms. If
    // 3 s of the piece cover 5 s of the recording, 2 s in between are already gone, and one
    // recording range would wrongly include them.
    const std::int64_t length = ranges::length(span.piece);
    if (span.session.end_ns <= span.session.start_ns ||
        std::abs(ranges::length(span.session) - length) > 5 * MILLISECOND)
        throw Refusal{"TIME_OUT_OF_RANGE",
                      "El corte cruza otro corte ya hecho: propón cada tramo por separado."};
    // At most two fifths may go, written without division to stay in integers, and at least 5 s
    // must remain. A piece of 60 s allows a cut of 24 s; one of 8 s allows 3 s, because the 3.2 s
    // of the first limit would leave only 4.8 s.
    if (5 * length > 2 * review.duration || review.duration - length < 5 * SECOND)
        throw Refusal{"CUT_TOO_LARGE", "El corte eliminaría demasiado de la pieza."};
}

// Doubts are looked for first and the listed cautions only when there are none, so the phrase
// quoted to the user is a doubt if the text has both.
std::optional<std::string_view> caution_in(std::string_view text)
{
    const auto doubts = reserves::find_doubts(spoken::plain_words(text), reserves::Doubt::POSSIBLE);
    return doubts.empty() ? phrase_in(text, CAUTIONS) : std::optional(doubts.front());
}

// For a sentence that disappears entirely. The first rule that matches throws, so a sentence with
// both a negation and a figure is reported as a negation.
void check_whole(const std::string& text)
{
    const std::string normalized = spoken::plain_sentence(text);
    const auto refuse = [&](std::string_view rule, std::string_view what) {
        throw Refusal{rule, fmt::format("El corte elimina {}: {}.", what, quote(text))};
    };
    if (spoken::contains_phrase(normalized, spoken::NEGATIONS))
        refuse("CUT_REMOVES_NEGATION", "una frase con una negación");
    if (spoken::contains_phrase(normalized, spoken::CONDITIONS) ||
        spoken::opening_phrase(normalized, spoken::NUANCE_OPENINGS))
        refuse("CUT_REMOVES_CONDITION", "una condición o un matiz");
    if (spoken::tells_quantity(text, normalized) || !unsupported_figures(text, "").empty())
        refuse("CUT_REMOVES_FIGURE", "una frase con cifras");
    if (const auto caution = caution_in(text))
        refuse("CUT_REMOVES_CAUTION", fmt::format("una cautela («{}»)", *caution));
}

// Of a sentence of which a part stays.
void check_part(const PieceSentence& sentence, const Cuts& cuts)
{
    // What remains is computed with all the cuts given, so that words taken by an earlier cut
    // don't count as still being there.
    std::vector<std::string_view> texts;
    for (const SpokenWord& word : sentence.words)
        if (!is_cut(word, cuts))
            texts.push_back(word.text);
    const std::string left = text::join(texts, " ");
    // The caution is lost only if the remaining words hold none at all; a different one that stays
    // is enough.
    if (const auto caution = caution_in(sentence.text); caution && !caution_in(left))
        throw Refusal{"CUT_REMOVES_CAUTION", fmt::format("El corte elimina una cautela («{}»): {}.", *caution,
                                                         quote(sentence.text))};
    if (const auto numbers = numbers_missing(sentence.text, left); !numbers.empty())
        throw Refusal{"CUT_REMOVES_FIGURE", fmt::format("El corte elimina una cifra («{}») de la frase: {}.",
                                                        numbers.front(), quote(sentence.text))};
}

// What the editorial rules say of these cuts and didn't say before.
void check_safety(const KnownPiece& piece, const Cuts& cuts, const std::vector<const PieceSentence*>& touched)
{
    // Only these can be told apart from what they were.
    std::vector<TranscriptSegment> segments;
    // Indexes the transcript without testing it for null, which check_cut must have done before.
    for (const PieceSentence* sentence : touched)
        segments.push_back(piece.transcript->segments[sentence->segment]);
    std::ranges::stable_sort(segments, {}, &TranscriptSegment::start_ns);
    // Runs from the earliest source start to the latest source end, whatever order the stretches
    // are in.
    TimeRange shown = piece.stretches.front().source;
    for (const timeline::Stretch& stretch : piece.stretches)
        shown = {std::min(shown.start_ns, stretch.source.start_ns),
                 std::max(shown.end_ns, stretch.source.end_ns)};
    // The baseline: what the same rules report with only the material that was already removed.
    const auto known = spoken::check_safety(segments, shown, piece.removed).issues;
    Cuts removed = piece.removed;
    removed.insert(removed.end(), cuts.begin(), cuts.end());
    for (const SafetyIssue& issue : spoken::check_safety(segments, shown, removed).issues) {
        // Two issues are the same when rule and times match; the message isn't compared. Issues of
        // the same rule without a range count as the same one.
        const auto is_same = [&](const SafetyIssue& other) {
            const auto times = [](const SafetyIssue& told) {
                return told.range ? std::optional(std::pair(told.range->start_ns, told.range->end_ns))
                                  : std::nullopt;
            };
            return other.rule == issue.rule && times(other) == times(issue);
        };
        if (!issue.blocking || std::ranges::any_of(known, is_same))
            continue;
        // Translates the rule names of the safety check into the refusal codes used here. A rule
        // that isn't listed still refuses, as CUT_UNSAFE, so a new blocking rule needs no change
        // here to take effect.
        throw Refusal{issue.rule == "CUT_NEGATION"        ? "CUT_REMOVES_NEGATION"
                      : issue.rule == "CUT_CONDITION"     ? "CUT_REMOVES_CONDITION"
                      : issue.rule == "CUT_RISK_ESTIMATE" ? "CUT_REMOVES_FIGURE"
                      : issue.rule == "ORPHAN_CONCLUSION" ? "CUT_ORPHAN_CONCLUSION"
                                                          : "CUT_UNSAFE",
                      issue.message};
    }
}

// Returns the first opening phrase found, trying conclusions, then nuances, then references, or
// nothing if the sentence can stand without the one before it.
std::optional<std::string_view> opens_with_reference(const std::string& text)
{
    const std::string normalized = spoken::plain_sentence(text);
    for (const spoken::Phrases phrases :
         {spoken::CONCLUSION_OPENINGS, spoken::NUANCE_OPENINGS, spoken::REFERENCE_OPENINGS})
        if (const auto phrase = spoken::opening_phrase(normalized, phrases))
            return phrase;
    return {};
}

// Whether the piece still says what the speaker says when these are made together. Only the last of them is
// new.
void check_meaning(const KnownPiece& piece, const Cuts& cuts)
{
    // Uses all the cuts, so a sentence half taken by an accepted cut and finished by the new one
    // counts as whole. It is also true for a sentence without words, which the search for the next
    // sentence therefore passes over.
    const auto goes_whole = [&](const PieceSentence& sentence) {
        return std::ranges::all_of(sentence.words,
                                   [&](const SpokenWord& word) { return is_cut(word, cuts); });
    };
    // The list must not be empty and the new cut must be its last element. Only sentences it
    // touches are judged, since the others stay as they were when the earlier cuts were accepted.
    const Cuts newest = {cuts.back()};
    std::vector<const PieceSentence*> touched;
    const PieceSentence* last_whole = nullptr;
    for (const PieceSentence& sentence : piece.sentences) {
        if (std::ranges::none_of(sentence.words,
                                 [&](const SpokenWord& word) { return is_cut(word, newest); }))
            continue;
        touched.push_back(&sentence);
        if (goes_whole(sentence)) {
            check_whole(sentence.text);
            last_whole = &sentence;
        }
    }
    // Runs after all whole sentences have been judged, so their refusals come first. Negations and
    // conditions lost from part of a sentence are left to check_safety.
    for (const PieceSentence* sentence : touched)
        if (!goes_whole(*sentence))
            check_part(*sentence, cuts);
    if (!touched.empty())
        check_safety(piece, cuts, touched);
    if (!last_whole)
        return;
    // The pointer points into piece.sentences, so the subtraction gives its index. The search
    // starts one past it and stops at the first sentence of which something stays.
    const auto next = std::find_if_not(piece.sentences.begin() + (last_whole - piece.sentences.data()) + 1,
                                       piece.sentences.end(), goes_whole);
    if (next == piece.sentences.end())
        return;
    if (const auto phrase = opens_with_reference(next->text))
        throw Refusal{"CUT_ORPHAN_CONCLUSION",
                      fmt::format("Tras el corte, la frase siguiente («{}…») se quedaría sin lo que la "
                                  "sostiene: {}.",
                                  *phrase, quote(next->text))};
}

// Gives an empty string when the cuts hold no words, which check_cut then describes as a pause.
std::string text_of(const KnownPiece& piece, const Cuts& cuts)
{
    std::vector<std::string_view> texts;
    for (const PieceSentence& sentence : piece.sentences)
        for (const SpokenWord& word : sentence.words)
            if (is_cut(word, cuts))
                texts.push_back(word.text);
    return text::join(texts, " ");
}

}

AssistantProposal check_cut(Reviewing& review, const Operation& operation)
{
    const KnownPiece& piece = review.piece;
    const Span span = extent_of(piece, words_of(review, operation).piece);
    check_extent(review, span);
    // Must come before check_meaning, which reads the transcript's segments.
    if (!piece.transcript)
        throw Refusal{"CUT_UNSAFE", "Sin transcripción no se puede comprobar qué se corta."};
    // Tested alone because the user may accept this cut and reject the others.
    check_meaning(piece, {span.session});
    // The user may take all of them at once: of «No, no es eficaz» two cuts would take one "no" each.
    if (!review.accepted_cuts.empty()) {
        Cuts together = review.accepted_cuts;
        together.push_back(span.session);
        check_meaning(piece, together);
    }

    review.accepted_cuts.push_back(span.session);
    const std::string text = text_of(piece, {span.session});
    // Adds half a tenth before dividing, so that the length is rounded and not truncated: 1,260 ms
    // becomes 13 tenths and is shown as 1,3 s.
    const std::int64_t tenths = (ranges::length(span.piece) + SECOND / 20) / (SECOND / 10);
    return propose(operation, span,
                   fmt::format("Cortar {},{} s en {}: {}", tenths / 10, tenths % 10,
                               clock(span.piece.start_ns), text.empty() ? "pausa sin palabras" : quote(text)),
                   CutParams{text});
}

}
