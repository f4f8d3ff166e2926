#include "editorial/language/readability.h"

#include "core/text.h"
#include "domain/scripts.h"
#include "domain/spanish/prose.h"

#include <algorithm>
#include <map>
#include <set>

namespace vellamor::editorial
{

namespace
{

constexpr std::size_t LONGEST_SENTENCE = 25;
constexpr std::size_t MOST_TERMS = 20;

// Long words that everybody knows.
const std::set<std::string_view> COMMON_WORDS = {
    "necesario",     "importante",    "enfermedad",    "diferentes",      "resultados",    "posibilidad",
    "tratamiento",   "actualmente",   "universidad",   "oportunidad",     "medicamento",   "generalmente",
    "informacion",   "medicamentos",  "comunicacion",  "especialmente",   "probablemente", "profesionales",
    "habitualmente", "investigacion", "recomendacion", "responsabilidad",
};

constexpr std::string_view ENDINGS[] = {
    "itis",   "osis",  "emia",    "patia", "ectomia", "plastia", "scopia", "grafia",  "grama",
    "logia",  "algia", "penia",   "uria",  "terapia", "genico",  "genica", "citosis", "trofia",
    "plasia", "tomia", "ostomia", "lisis", "megalia", "rragia",  "oma"};
constexpr std::string_view STEMS[] = {"hiper",  "hipo",   "cardio",  "nefro",  "hepat",  "neuro",  "onco",
                                      "hemat",  "gastro", "endo",    "bronco", "dermat", "angio",  "trombo",
                                      "fibrin", "inmuno", "farmaco", "antico", "antihi", "antiin", "cito",
                                      "osteo",  "artro",  "glucem",  "isquem"};

bool is_code_or_acronym(std::string_view word)
{
    std::size_t letters = 0;
    std::size_t capitals = 0;
    bool has_digit = false;
    for (const char32_t character : text::to_characters(word)) {
        letters += text::is_letter(character) ? 1 : 0;
        capitals += text::is_letter(character) && text::is_upper_case(character) ? 1 : 0;
        has_digit = has_digit || (character >= U'0' && character <= U'9');
    }
    return (letters >= 2 && letters <= 6 && capitals == letters) || (has_digit && letters > 0);
}

bool is_technical_term(std::string_view word)
{
    constexpr std::size_t SHORTEST = 7;
    constexpr std::size_t MANY_SYLLABLES = 5;

    const std::string normal = prose::lower_plain_vowels(word);
    if (is_code_or_acronym(word))
        return true;
    if (COMMON_WORDS.contains(normal) || std::ranges::none_of(text::to_characters(word), text::is_letter))
        return false;
    const bool looks_like_one =
        text::length(normal) >= SHORTEST &&
        (std::ranges::any_of(ENDINGS, [&](std::string_view ending) { return normal.ends_with(ending); }) ||
         std::ranges::any_of(STEMS, [&](std::string_view stem) { return normal.starts_with(stem); }));
    return looks_like_one || prose::syllables(word) > MANY_SYLLABLES;
}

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
            if (!words.empty())
                by_first_word[words.front()].push_back(std::move(words));
        }
        for (auto& [word, group] : by_first_word)
            std::ranges::sort(group, std::ranges::greater(), &std::vector<std::string>::size);
    }

    // How many of the words that come next are one term.
    std::size_t find(std::span<const std::string_view> words) const
    {
        if (by_first_word.empty())
            return 0;
        const auto group = by_first_word.find(prose::lower_plain_vowels(words.front()));
        if (group == by_first_word.end())
            return 0;
        for (const auto& term : group->second)
            if (term.size() <= words.size() &&
                std::ranges::equal(term, words.first(term.size()), {}, {}, prose::lower_plain_vowels))
                return term.size();
        return 0;
    }

private:
    std::map<std::string, std::vector<std::vector<std::string>>> by_first_word;
};

void count_terms(ReadabilityMetrics& metrics, const std::vector<std::string_view>& words,
                 const Glossary& glossary)
{
    std::map<std::string, std::uint32_t> terms;
    std::size_t total = 0;
    // A word is judged once however often it comes back.
    std::map<std::string_view, std::uint32_t> forms;
    for (std::size_t index = 0; index < words.size();) {
        const std::span<const std::string_view> next = std::span(words).subspan(index);
        const std::size_t length = glossary.find(next);
        if (length == 0) {
            ++forms[next.front()];
            ++index;
            continue;
        }
        ++terms[text::lower(
            text::join({next.begin(), next.begin() + static_cast<std::ptrdiff_t>(length)}, " "))];
        total += length;
        index += length;
    }
    for (const auto& [word, count] : forms)
        if (is_technical_term(word)) {
            terms[text::lower(word)] += count;
            total += count;
        }
    if (!words.empty())
        metrics.term_density = static_cast<double>(total) / static_cast<double>(words.size());
    for (const auto& [term, count] : terms)
        metrics.technical_terms.push_back({term, count});
    std::ranges::stable_sort(metrics.technical_terms, std::ranges::greater(), &TechnicalTermCount::count);
    metrics.technical_terms.resize(std::min(metrics.technical_terms.size(), MOST_TERMS));
}

}

ReadabilityMetrics readability_metrics(std::string_view text, const Speech& speech,
                                       const std::vector<std::string>& glossary)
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
        if (length > LONGEST_SENTENCE)
            metrics.long_sentences.push_back({sentence.text, length,
                                              static_cast<std::uint32_t>(sentence.place.start),
                                              static_cast<std::uint32_t>(sentence.place.end)});
    }
    if (!words.empty() && !sentences.empty()) {
        const double per_word = static_cast<double>(metrics.syllables) / metrics.words;
        metrics.avg_sentence_words = static_cast<double>(metrics.words) / metrics.sentences;
        metrics.fernandez_huerta =
            std::clamp(206.84 - 60 * per_word - 1.02 * metrics.avg_sentence_words, 0.0, 100.0);
        metrics.szigriszt_pazos =
            std::clamp(206.835 - 62.3 * per_word - metrics.avg_sentence_words, 0.0, 100.0);
        metrics.inflesz_level = level_of(*metrics.szigriszt_pazos);
    }
    count_terms(metrics, words, Glossary(glossary));
    return metrics;
}

}
