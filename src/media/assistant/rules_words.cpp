/*
 * Judges proposals tied to spoken words: emphasis in the subtitles and bibliographic labels. Both
 * resolve the words pointed at into a span and then demand evidence in that span: the emphasised
 * words must be heard there, and a cited source must have a linked claim said there or close by.
 * What is accepted is recorded in the review, against which later proposals are checked for
 * overlap, and for emphases also for their number.
 */
#include "core/text.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/time_ranges.h"
#include "media/assistant/reviewing.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::media
{

namespace
{

// Returns the folded words that touch the range, in spoken order, including those only partly
// inside. Words that fold to nothing are dropped, since they would break up a run of consecutive
// words in the search made by check_emphasis.
std::vector<std::string> said_in(const KnownPiece& piece, const TimeRange& range)
{
    std::vector<std::string> said;
    for (const PieceSentence& sentence : piece.sentences) {
        if (!ranges::overlap(sentence.piece, range))
            continue;
        for (const SpokenWord& word : sentence.words)
            if (ranges::overlap(word.piece, range))
                if (std::string folded = spoken::plain_letters(word.text); !folded.empty())
                    said.push_back(std::move(folded));
    }
    return said;
}

// A digit makes a word worth emphasising even if it is on the list of stop words.
bool is_key_word(const std::string& folded)
{
    return !spoken::is_stop_word(folded) || spoken::has_digit(folded);
}

bool overlaps(const std::vector<TimeRange>& ranges, const TimeRange& range)
{
    return std::ranges::any_of(ranges, [&](const TimeRange& other) { return ranges::overlap(other, range); });
}

}

AssistantProposal check_emphasis(Reviewing& review, const Operation& operation)
{
    std::vector<std::string> words;
    // Entries that are empty once cleaned are dropped before counting, so three words and a blank
    // are still accepted.
    for (const std::string& word : operation.words.value_or(std::vector<std::string>()))
        if (std::string cleaned = clean(word, 60); !cleaned.empty())
            words.push_back(std::move(cleaned));
    if (words.empty() || words.size() > 3)
        throw Refusal{"INVALID_PARAMS", "El énfasis necesita entre 1 y 3 palabras o cifras."};
    const Span span = words_of(review, operation);
    const auto said = said_in(review.piece, span.piece);
    for (const std::string& word : words) {
        // An entry may hold several words. One key word among them is enough, and an entry that
        // folds to no words at all is refused here.
        const auto folded = spoken::plain_words(word);
        if (std::ranges::none_of(folded, is_key_word))
            throw Refusal{"INVALID_PARAMS", fmt::format("«{}» no es una palabra clave que destacar.", word)};
        // Looks for the words of the entry one right after another and in the same order, so
        // finding them scattered over the span isn't enough.
        if (std::ranges::search(said, folded).empty())
            throw Refusal{"EMPHASIS_WORD_NOT_SPOKEN",
                          fmt::format("«{}» no se dice entre {} y {}.", word, clock(span.piece.start_ns),
                                      clock(span.piece.end_ns))};
    }
    if (overlaps(review.emphases, span.piece))
        throw Refusal{"EMPHASIS_DENSITY", "Ese tramo ya tiene palabras destacadas."};
    // One emphasis for every 4 s, but at least three in all: a piece of 60 s allows 15, one of 10
    // s allows 3 and not 2. The comparison includes equality because this emphasis isn't in the
    // list yet.
    if (static_cast<std::int64_t>(review.emphases.size()) >=
        std::max<std::int64_t>(3, review.duration / (4 * SECOND)))
        throw Refusal{"EMPHASIS_DENSITY",
                      "Demasiados énfasis para la duración de la pieza: si todo destaca, nada destaca."};

    review.emphases.push_back(span.piece);
    return propose(operation, span, fmt::format("Destacar en los subtítulos: {}", fmt::join(words, ", ")),
                   SubtitleEmphasisParams{words});
}

AssistantProposal check_citation(Reviewing& review, const Operation& operation)
{
    const auto& sources = review.piece.sources;
    const std::string name = clean(operation.source_ref, 40);
    // Only sources linked to the piece can be cited, whatever reference the assistant gives.
    const auto linked = std::ranges::find(sources, name, &LinkedSource::id);
    if (linked == sources.end())
        throw Refusal{"UNKNOWN_SOURCE",
                      fmt::format("La fuente «{}» no está entre las {} vinculadas a esta pieza: no se cita "
                                  "nada que no esté en tu biblioteca.",
                                  name, sources.size())};
    Span span = words_of(review, operation);
    // One second of margin on each side, as the words pointed at may not match the claim's times
    // exactly.
    const TimeRange around = {span.piece.start_ns - SECOND, span.piece.end_ns + SECOND};
    // A claim without a place in the piece can't justify a label. The first one that fits is the
    // one recorded in the proposal.
    const auto claim = std::ranges::find_if(linked->claims, [&](const LinkedClaim& said) {
        return said.piece && ranges::overlap(*said.piece, around);
    });
    if (claim == linked->claims.end())
        throw Refusal{"CITATION_NOT_WHERE_SAID",
                      fmt::format("Entre {} y {} no se dice ninguna afirmación enlazada a {}.",
                                  clock(span.piece.start_ns), clock(span.piece.end_ns), linked->label)};
    // Long spans are shortened to 8 s and those under 2 s get 4 s, or what is left of the piece:
    // 12 s become 8 s and 1.5 s become 4 s.
    std::int64_t length = std::min(ranges::length(span.piece), 8 * SECOND);
    if (length < 2 * SECOND)
        length = std::min(4 * SECOND, review.duration - span.piece.start_ns);
    // When the length changes, the recording range has to be worked out again from the same start,
    // or the two would no longer match.
    if (length != ranges::length(span.piece)) {
        span.piece.end_ns = span.piece.start_ns + length;
        span.session = in_recording(review, span.piece, span.session.start_ns);
    }
    // Comes after the length is settled, because a lengthened label may now reach an earlier one.
    // Labels of different sources may overlap.
    if (std::ranges::any_of(review.citations, [&](const Reviewing::Citation& shown) {
            return shown.source_id == linked->source.id && ranges::overlap(shown.range, span.piece);
        }))
        throw Refusal{"DUPLICATE", "Ese tramo ya muestra el rótulo de esa fuente."};

    review.citations.push_back({linked->source.id, span.piece});
    return propose(operation, span,
                   fmt::format("Rótulo bibliográfico en {}: {}", clock(span.piece.start_ns), linked->label),
                   CitationLabelParams{linked->source.id, claim->id, linked->label});
}

}
