/*
 * Measures how hard a text is to read: lengths, syllables, two indices of readability, long
 * sentences, speaking time and technical terms. Words and sentences are split once and feed all
 * the figures. The terms come last: at each place the glossary is tried first, with its longest
 * term, and a single word is judged by itself only where the glossary has nothing. What belongs to
 * the topic isn't counted as a term.
 */
#include "editorial/language/readability.h"

#include "core/text.h"
#include "domain/scripts.h"
#include "domain/spanish/familiar/familiar.h"
#include "domain/spanish/prose.h"

#include <algorithm>
#include <map>

namespace vellamor::editorial
{

namespace
{

// Limits the list that is shown. The density is worked out before the cut and covers all terms.
constexpr std::size_t MOST_TERMS = 20;

// Each limit belongs to the level above it: 54.9 is "Algo difícil", 55 is "Normal" and 80 is "Muy
// fácil".
std::string level_of(double index)
{
    return index < 40   ? "Muy difícil"
           : index < 55 ? "Algo difícil"
           : index < 65 ? "Normal"
           : index < 80 ? "Bastante fácil"
                        : "Muy fácil";
}

// What the author calls a term, word by word, under its first one.
class Glossary
{
public:
    explicit Glossary(const std::vector<std::string>& terms)
    {
        for (const std::string& term : terms) {
            std::vector<std::string> words;
            for (const std::string_view word : prose::words(term))
                words.push_back(prose::lower_plain_vowels(word));
            // A term of signs alone has no first word to be filed under, so it is dropped. The key
            // is taken before push_back moves the words away.
            if (!words.empty())
                by_first_word[words.front()].push_back(std::move(words));
        }
        // The longest come first because find stops at the first that fits: with "presión" and
        // "presión arterial" in the glossary, the longer one has to win.
        for (auto& [word, group] : by_first_word)
            std::ranges::sort(group, std::ranges::greater(), &std::vector<std::string>::size);
    }

    // How many of the words that come next are one term.
    std::size_t find(std::span<const std::string_view> words) const
    {
        if (by_first_word.empty())
            return 0;
        // Needs at least one word; count_terms calls it only while there are some left.
        const auto group = by_first_word.find(prose::lower_plain_vowels(words.front()));
        if (group == by_first_word.end())
            return 0;
        // Only the words of the text are brought to the plain form here, as those of the terms
        // were stored in it.
        for (const auto& term : group->second)
            if (term.size() <= words.size() &&
                std::ranges::equal(term, words.first(term.size()), {}, {}, prose::lower_plain_vowels))
                return term.size();
        return 0;
    }

private:
    // Each term is kept with all its words, the first one included, so its size is the number of
    // words it takes up in the text.
    std::map<std::string, std::vector<std::vector<std::string>>> by_first_word;
};

// Written in several ways, a term is one, and shown as it comes first.
class TermCounts
{
public:
    void add(const std::string& written)
    {
        // The number stored for a new term is the place where push_back is about to put it. For a
        // known one, emplace changes nothing and returns the old place.
        const auto [place, is_new] = places.emplace(prose::lower_plain_vowels(written), terms.size());
        if (is_new)
            terms.push_back({.term = written});
        ++terms[place->second].count;
    }

    std::vector<TechnicalTermCount> terms;

private:
    // From the plain form to the index in terms, which therefore must not be sorted or shortened
    // while terms are still being added.
    std::map<std::string, std::size_t> places;
};

void count_terms(ReadabilityMetrics& metrics, const std::vector<std::string_view>& words,
                 const Glossary& glossary, const Topic& topic)
{
    TermCounts counts;
    // Counts words and not terms: a term of two words that comes three times in a text of 100
    // words gives a density of 0.06.
    std::size_t covered = 0;
    // A word is judged once however often it comes back.
    std::map<std::string, bool> judged;
    for (std::size_t index = 0; index < words.size();) {
        const std::span<const std::string_view> next = std::span(words).subspan(index);
        const std::size_t found = glossary.find(next);
        // Without a term of the glossary, one word is taken, so the loop always moves on.
        const std::size_t length = std::max<std::size_t>(found, 1);
        const auto term = next.first(length);
        index += length;
        // A term is passed over only if all its words belong to the topic; a single one from
        // outside keeps it.
        if (std::ranges::all_of(term, [&](std::string_view word) { return topic.has(word); }))
            continue;
        const std::string written = text::join({term.begin(), term.end()}, " ");
        auto known = judged.find(written);
        // What the author put in the glossary is a term without asking is_technical_term.
        if (known == judged.end())
            known = judged.emplace(written, found > 0 || familiar::is_technical_term(written)).first;
        if (!known->second)
            continue;
        // "EPOC" stays as it is.
        const bool is_acronym = length == 1 && text::upper(written) == written;
        counts.add(is_acronym ? written : text::lower(written));
        covered += length;
    }
    if (!words.empty())
        metrics.term_density = static_cast<double>(covered) / static_cast<double>(words.size());
    metrics.technical_terms = std::move(counts.terms);
    // Terms with the same count stay in the order of the text. Sorting has to come before the cut,
    // or frequent terms that appear late would be lost.
    std::ranges::stable_sort(metrics.technical_terms, std::ranges::greater(), &TechnicalTermCount::count);
    metrics.technical_terms.resize(std::min(metrics.technical_terms.size(), MOST_TERMS));
}

}

ReadabilityMetrics readability_metrics(std::string_view text, const Speech& speech,
                                       const std::vector<std::string>& glossary, const Topic& topic)
{
    const auto words = prose::words(text);
    const auto sentences = prose::sentences(text);
    ReadabilityMetrics metrics{
        .words = static_cast<std::uint32_t>(words.size()),
        .sentences = static_cast<std::uint32_t>(sentences.size()),
        .characters = static_cast<std::uint32_t>(text::length(text)),
        .pace_wpm = scripts::usable_pace(speech.pace_wpm),
        .disclaimer = "Indicadores orientativos de forma (longitud de frase, sílabas, términos). No miden la "
                      "calidad clínica ni la corrección del contenido."};
    metrics.estimated_seconds = scripts::speaking_seconds(words.size(), speech.pauses_ms, speech.pace_wpm);
    for (const std::string_view word : words)
        metrics.syllables += static_cast<std::uint32_t>(prose::syllables(word));
    for (const prose::Sentence& sentence : sentences) {
        const auto length = static_cast<std::uint32_t>(prose::words(sentence.text).size());
        metrics.max_sentence_words = std::max(metrics.max_sentence_words, length);
        // A sentence of exactly the limit isn't long yet: with 25, it takes 26 words.
        if (length > speech.longest_sentence)
            metrics.long_sentences.push_back({sentence.text, length,
                                              static_cast<std::uint32_t>(sentence.place.start),
                                              static_cast<std::uint32_t>(sentence.place.end)});
    }
    // Keeps both divisions from a zero, and leaves the indices and the level without a value.
    if (!words.empty() && !sentences.empty()) {
        const double per_word = static_cast<double>(metrics.syllables) / metrics.words;
        metrics.avg_sentence_words = static_cast<double>(metrics.words) / metrics.sentences;
        // With 100 words, 200 syllables and 10 sentences, this gives 206.84 - 120 - 10.2 = 76.64,
        // and the next index 206.835 - 124.6 - 10 = 72.235, "Bastante fácil". Very short words and
        // sentences would go beyond 100, hence the clamp.
        metrics.fernandez_huerta =
            std::clamp(206.84 - 60 * per_word - 1.02 * metrics.avg_sentence_words, 0.0, 100.0);
        metrics.szigriszt_pazos =
            std::clamp(206.835 - 62.3 * per_word - metrics.avg_sentence_words, 0.0, 100.0);
        metrics.inflesz_level = level_of(*metrics.szigriszt_pazos);
    }
    count_terms(metrics, words, Glossary(glossary), topic);
    return metrics;
}

}
