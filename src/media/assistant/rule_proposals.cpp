/*
 * Turns what is known of a piece into operations by fixed rules, in a fixed order: a lower third
 * when there is an author, then chapters with their transitions, emphases, citations and clicks.
 * The steps append to one list without looking at what the others added. Times come in as
 * nanoseconds and leave as milliseconds through operation. EmphasisWords is prepared once per
 * piece from its terms and then asked for each sentence.
 */
#include "media/assistant/rule_proposals.h"

#include "core/text.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/time_ranges.h"

#include <algorithm>
#include <cstdlib>

namespace vellamor::media
{

namespace
{

// reviewing.h has constants with the same names in vellamor::media; including it here would make
// their use in operations_by_rules ambiguous.
constexpr std::int64_t MILLISECOND = 1'000'000;
constexpr std::int64_t SECOND = 1'000 * MILLISECOND;

// The division is done on doubles, so parts of a millisecond are kept and to_time can round back
// to the nanosecond.
Operation operation(std::string_view type, std::int64_t start, std::int64_t end, std::string_view reason)
{
    return {.type = std::string(type),
            .start_ms = static_cast<double>(start) / MILLISECOND,
            .end_ms = static_cast<double>(end) / MILLISECOND,
            .reason = std::string(reason)};
}

// The returned starts and the sentences grow together, so the same index in both belongs to the
// same topic.
std::vector<std::int64_t> chapter_candidates(const KnownPiece& piece, std::vector<std::size_t>& sentences)
{
    std::vector<std::int64_t> starts;
    for (const std::size_t topic : piece.topics) {
        const std::int64_t start = piece.sentences[topic].piece.start_ns;
        // The gap is counted from the last topic kept, not the last one seen. With topics at 0, 5,
        // 9 and 17 s of a 60 s piece, 0 and 9 remain: 17 is only 8 s after 9.
        if (start >= piece.edl.duration_ns - 4 * SECOND ||
            (!starts.empty() && start - starts.back() < 8'500 * MILLISECOND))
            continue;
        starts.push_back(start);
        sentences.push_back(topic);
    }
    return starts;
}

void add_chapters(const KnownPiece& piece, std::vector<Operation>& operations)
{
    std::vector<std::size_t> sentences;
    const auto starts = chapter_candidates(piece, sentences);
    if (starts.size() < 2)
        return;
    for (std::size_t index = 0; index < starts.size(); ++index) {
        const std::int64_t start = starts[index];
        const std::string title = chapter_title(piece.sentences[sentences[index]].text);
        // Skips the transition along with the chapter.
        if (text::length(title) < 3)
            continue;
        Operation chapter = operation("CHAPTER", start, start,
                                      "Aquí cambia el tema según la segmentación de la transcripción.");
        chapter.title = title;
        chapter.show_label = true;
        operations.push_back(std::move(chapter));
        // The first candidate has no chapter before it to be separated from. It counts even when
        // its title was too short, so the second still gets its transition.
        if (index == 0)
            continue;
        Operation transition = operation("TRANSITION", start, start, "Separa dos capítulos.");
        // A chapter at 10 s gets a crossfade if there is a cut at 10.1 s; with the nearest cut at
        // 10.2 s it dips to black.
        const bool is_cut = std::ranges::any_of(
            piece.cuts, [&](std::int64_t cut) { return std::abs(cut - start) <= 150 * MILLISECOND; });
        transition.style = is_cut ? "CROSSFADE" : "DIP_TO_BLACK";
        transition.duration_ms = 300;
        operations.push_back(std::move(transition));
    }
}

void add_emphases(const KnownPiece& piece, std::vector<Operation>& operations)
{
    const EmphasisWords emphasis(piece.terms);
    for (const PieceSentence& sentence : piece.sentences) {
        auto words = emphasis.in(sentence.words);
        if (words.empty())
            continue;
        operations.push_back(
            operation("SUBTITLE_EMPHASIS", sentence.piece.start_ns, sentence.piece.end_ns,
                      "Cifra o término de tu vocabulario: conviene que se lea de un vistazo."));
        operations.back().words = std::move(words);
    }
}

void add_citations(const KnownPiece& piece, std::vector<Operation>& operations)
{
    for (const LinkedSource& source : piece.sources) {
        std::optional<TimeRange> first;
        // Claims without a place in the piece are passed over, and the earliest of the others
        // wins. A source with none gets no label.
        for (const LinkedClaim& claim : source.claims)
            if (claim.piece && (!first || claim.piece->start_ns < first->start_ns))
                first = claim.piece;
        if (!first)
            continue;
        // A claim from 10 to 20 s is labelled from 10 to 16 s, one from 10 to 13 s up to its end.
        operations.push_back(operation(
            "CITATION_LABEL", first->start_ns, std::min(first->end_ns, first->start_ns + 6 * SECOND),
            "En este tramo dices una afirmación que tienes enlazada a esta fuente."));
        operations.back().source_ref = source.id;
    }
}

void add_clicks(const KnownPiece& piece, std::vector<Operation>& operations)
{
    for (const ScreenClick& click : piece.screen.clicks) {
        const auto time = timeline::piece_time(piece.stretches, click.at_ns);
        const ScreenElement* element = element_at(piece.screen.elements, click);
        // A click without a time in the piece is skipped. One on a sensitive element gets neither
        // operation, while one with no element near still gets both.
        if (!time || (element && element->sensitive))
            continue;
        operations.push_back(operation("SECTION_FRAME", std::max<std::int64_t>(*time - 400 * MILLISECOND, 0),
                                       std::min(*time + 2'600 * MILLISECOND, piece.edl.duration_ns),
                                       element ? "Acerca la zona del texto más próximo al clic."
                                               : "Acerca la zona del clic (no se ha leído texto cerca)."));
        operations.back().click_ref = click.id;
        operations.push_back(operation("REGION_HIGHLIGHT", *time,
                                       std::min(*time + 2'500 * MILLISECOND, piece.edl.duration_ns),
                                       "Señala lo que se pulsa."));
        operations.back().click_ref = click.id;
        operations.back().focus = false;
    }
}

std::string_view without_marks_around(std::string_view word)
{
    // The pointer arithmetic needs text::words to return views into word itself. Marks between the
    // first and last part stay: "(covid-19)," gives "covid-19".
    const auto inner = text::words(word);
    if (inner.empty())
        return {};
    const char* end = inner.back().data() + inner.back().size();
    return {inner.front().data(), static_cast<std::size_t>(end - inner.front().data())};
}

}

std::vector<Operation> operations_by_rules(const KnownPiece& piece)
{
    std::vector<Operation> operations;
    const std::int64_t duration = piece.edl.duration_ns;
    // A piece of 60 s shows it from 0.5 to 4.5 s, one of 1 s from 0.25 to 1 s.
    if (!piece.author.empty())
        operations.push_back(operation("LOWER_THIRD", std::min(duration / 4, 500 * MILLISECOND),
                                       std::min(duration, 4'500 * MILLISECOND),
                                       "Presentarte al empezar ayuda a situar quién habla."));
    add_chapters(piece, operations);
    add_emphases(piece, operations);
    add_citations(piece, operations);
    add_clicks(piece, operations);
    return operations;
}

EmphasisWords::EmphasisWords(const std::vector<std::string>& wanted)
{
    for (const std::string& term : wanted)
        if (auto words = spoken::plain_words(term); !words.empty())
            terms.push_back(std::move(words));
    // With more words first, "vitamina D" is found before "vitamina" can take its first word.
    // Equal lengths keep the order of the list.
    std::ranges::stable_sort(terms, std::ranges::greater(), &std::vector<std::string>::size);
}

std::vector<std::string> EmphasisWords::in(const std::vector<SpokenWord>& sentence) const
{
    constexpr std::size_t MOST = 2;
    std::vector<std::string> folded;
    for (const SpokenWord& word : sentence)
        folded.push_back(spoken::plain_letters(word.text));
    std::vector<bool> taken(folded.size());
    std::vector<std::string> found;
    // Marks the words as used for the searches below, and shows them as the sentence writes them,
    // not folded.
    const auto take = [&](std::size_t start, std::size_t count) {
        std::vector<std::string_view> texts;
        for (std::size_t index = start; index < start + count; ++index) {
            taken[index] = true;
            texts.push_back(without_marks_around(sentence[index].text));
        }
        if (std::string shown = text::join(texts, " "); !shown.empty())
            found.push_back(std::move(shown));
    };

    // A term counts once per sentence. An occurrence that overlaps words already taken is passed
    // over for a later one.
    for (const auto& term : terms)
        for (std::size_t start = 0; start + term.size() <= folded.size(); ++start) {
            const auto first = folded.begin() + static_cast<std::ptrdiff_t>(start);
            const auto first_taken = taken.begin() + static_cast<std::ptrdiff_t>(start);
            const auto size = static_cast<std::ptrdiff_t>(term.size());
            if (std::equal(term.begin(), term.end(), first) &&
                std::find(first_taken, first_taken + size, true) == first_taken + size) {
                take(start, term.size());
                break;
            }
        }
    for (std::size_t index = 0; index < folded.size(); ++index) {
        if (!spoken::has_digit(folded[index]) || taken[index])
            continue;
        // "1 de cada 10" is taken as one figure of four words: the index moves 3 here and 1 in the
        // loop.
        const bool is_share = index + 3 < folded.size() && folded[index + 1] == "de" &&
                              folded[index + 2] == "cada" && spoken::has_digit(folded[index + 3]);
        take(index, is_share ? 4 : 1);
        index += is_share ? 3 : 0;
    }
    // Terms were found before figures, so figures are the first to go. Without the min, a shorter
    // list would be filled up with empty strings.
    found.resize(std::min(found.size(), MOST));
    return found;
}

}
