#include "analysis/cuts/spoken_cuts.h"

#include "core/text.h"
#include "domain/spanish/claims/drugs.h"
#include "domain/spanish/claims/health_words.h"
#include "domain/spanish/figures/units.h"
#include "domain/spanish/spoken/fillers.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/safety.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/time_ranges.h"

#include <algorithm>

namespace vellamor::analysis
{

namespace
{

using Folded = std::vector<std::string>;

// Said twice on purpose: "muy muy".
constexpr std::string_view EMPHATIC[] = {"no", "si", "ya", "muy", "mas", "tan", "bla", "nunca"};
constexpr std::size_t LONGEST_REPETITION = 4;

bool is_same(const std::string& a, const std::string& b)
{
    return !a.empty() && spoken::similar_words(a, b);
}

bool is_repeated(const Folded& words, std::size_t index, std::size_t count)
{
    if (index + 2 * count > words.size())
        return false;
    if (count == 1 && (text::length(words[index]) < 2 || spoken::is_one_of(words[index], EMPHATIC)))
        return false;
    for (std::size_t word = index; word < index + count; ++word)
        if (!is_same(words[word], words[word + count]))
            return false;
    return true;
}

std::vector<CutSuggestion> repeated_words(const TimecodedTranscript& transcript)
{
    const auto words = spoken::all_words(transcript);
    Folded folded;
    for (const Word* word : words)
        folded.push_back(spoken::plain_letters(word->text));
    const auto ends_sentence = [&](std::size_t word) { return spoken::ends_sentence(words[word]->text); };
    // "Hoy hablamos de la gota. La gota duele." Only a whole sentence is repeated across its full stop.
    const auto goes_on = [&](std::size_t index, std::size_t count) {
        for (std::size_t word = index; word < index + count; ++word)
            if (ends_sentence(word))
                return !ends_sentence(index + 2 * count - 1) || (index > 0 && !ends_sentence(index - 1));
        return false;
    };
    std::vector<CutSuggestion> found;
    for (std::size_t index = 0; index < words.size();) {
        std::size_t count = LONGEST_REPETITION;
        while (count > 0 && (!is_repeated(folded, index, count) || goes_on(index, count)))
            --count;
        if (count == 0) {
            ++index;
            continue;
        }
        std::vector<std::string_view> texts;
        for (std::size_t word = index; word < index + count; ++word)
            texts.push_back(words[word]->text);
        found.push_back(spoken::suggest_cut(CutReason::REPETITION,
                                            {words[index]->start_ns, words[index + count]->start_ns},
                                            text::join(texts, " "),
                                            count == 1   ? 0.7
                                            : count == 2 ? 0.8
                                                         : 0.85));
        index += count;
    }
    return found;
}

// "El 29 por ciento de los pacientes con asma" and "el 86 por ciento de los pacientes con EPOC": another
// figure, drug, disease or group makes another sentence.
bool tells_other_facts(const Folded& words, const Folded& others)
{
    const auto is_fact = [](const std::string& word) {
        return spoken::has_digit(word) || spoken::is_number(word) ||
               spoken::is_one_of(word, spoken::NUMBER_WORDS) || !claims::drugs_in(word).empty() ||
               claims::is_health_matter(word) || is_people(word);
    };
    const auto has_own_fact = [&](const Folded& own, const Folded& known) {
        return std::ranges::any_of(own, [&](const std::string& word) {
            return is_fact(word) && std::ranges::none_of(known, [&](const std::string& other) {
                       return is_same(word, other);
                   });
        });
    };
    return has_own_fact(words, others) && has_own_fact(others, words);
}

std::optional<CutSuggestion> bad_take(const TranscriptSegment& take, const TranscriptSegment& next)
{
    const Folded words = spoken::plain_words(take.text);
    const Folded next_words = spoken::plain_words(next.text);
    if (std::min(words.size(), next_words.size()) < 4)
        return {};
    const auto said_again = std::ranges::count_if(words, [&](const std::string& word) {
        return std::ranges::any_of(next_words,
                                   [&](const std::string& other) { return is_same(word, other); });
    });
    const double share =
        static_cast<double>(said_again) / static_cast<double>(std::max(words.size(), next_words.size()));
    const auto differs = std::ranges::mismatch(words, next_words, is_same);
    const auto same_start = differs.in1 - words.begin();
    const bool is_begun_again = same_start > 2 &&
                                static_cast<double>(same_start) >= 0.6 * static_cast<double>(words.size()) &&
                                !spoken::ends_sentence(take.text);
    if ((share < 0.8 && !is_begun_again) || tells_other_facts(words, next_words))
        return {};
    return spoken::suggest_cut(CutReason::BAD_TAKE, {take.start_ns, next.start_ns}, take.text,
                               0.36 + 0.3 * std::min(share, 1.0));
}

// Whether the sentence would say something else without it.
bool harms_sentence(const TimecodedTranscript& transcript, const TimeRange& cut)
{
    return std::ranges::any_of(transcript.segments, [&](const TranscriptSegment& segment) {
        const TimeRange said = {segment.start_ns, segment.end_ns};
        return ranges::overlap(said, cut) && !spoken::check_safety({segment}, said, {cut}).passed;
    });
}

void sort_by_start(std::vector<CutSuggestion>& cuts)
{
    std::ranges::stable_sort(cuts, {}, [](const CutSuggestion& cut) { return cut.range.start_ns; });
}

}

std::vector<CutSuggestion> find_repetitions(const TimecodedTranscript& transcript)
{
    auto found = repeated_words(transcript);
    for (std::size_t index = 1; index < transcript.segments.size(); ++index) {
        auto take = bad_take(transcript.segments[index - 1], transcript.segments[index]);
        const bool is_known = take && std::ranges::any_of(found, [&](const CutSuggestion& cut) {
                                  return ranges::overlap(cut.range, take->range) &&
                                         2 * ranges::length(cut.range) > ranges::length(take->range);
                              });
        if (take && !is_known)
            found.push_back(std::move(*take));
    }
    sort_by_start(found);
    return found;
}

std::vector<CutSuggestion> find_spoken_cuts(const TimecodedTranscript& transcript)
{
    auto found = spoken::find_fillers(transcript);
    std::ranges::move(find_repetitions(transcript), std::back_inserter(found));
    std::erase_if(found, [&](const CutSuggestion& cut) { return harms_sentence(transcript, cut.range); });
    sort_by_start(found);
    return found;
}

}
