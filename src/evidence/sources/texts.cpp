/*
 * Reads a source's three texts and cuts folded text into the words by which sources are searched
 * and compared. The full text comes from the database, the title and abstract from the record.
 * Both word lists keep the order and the repetitions of the text, and are copies that outlive it.
 */
#include "evidence/sources/texts.h"

#include "core/text.h"

#include <algorithm>

namespace vellamor::evidence
{

SourceTexts source_texts(Queries& database, const SourceRecord& source)
{
    // Without a row, or with a null in it, fulltext stays empty instead of being an empty string.
    return {.title = source.title,
            .abstract_text = source.abstract_text,
            .fulltext = database.query_first<std::string>("SELECT fulltext FROM evidence_source_meta WHERE "
                                                          "source_id = ? AND fulltext IS NOT NULL",
                                                          source.id)};
}

std::string available_text(const SourceTexts& texts)
{
    std::string available = texts.title;
    // An absent text adds no line, but one that is present and empty still adds its line break.
    for (const auto& text : {texts.abstract_text, texts.fulltext})
        if (text)
            available += "\n" + *text;
    return available;
}

std::vector<std::string> key_terms(std::string_view folded)
{
    // Measured with text::length, while title_words counts bytes, where an accented letter in
    // UTF-8 takes two.
    constexpr std::size_t SHORTEST = 5;
    // Written without accents, as in "segun", since a word has to match exactly after folding.
    constexpr std::string_view STOP_WORDS[] = {
        "sobre",    "entre",  "desde",   "hasta",    "durante", "mediante",  "segun",    "cuando", "donde",
        "porque",   "aunque", "tambien", "ademas",   "puede",   "pueden",    "tiene",    "tienen", "estan",
        "estos",    "estas",  "estudio", "estudios", "veces",   "pacientes", "personas", "riesgo", "mayor",
        "menor",    "menos",  "todos",   "todas",    "otros",   "otras",     "their",    "which",  "there",
        "these",    "those",  "study",   "patients", "quienes", "menudo",    "dicen",    "siente", "sienten",
        "sentirse", "hacen",  "hacer",   "mucho",    "muchos",  "muchas",    "algunos",  "among",  "between",
        "after",    "before", "during",  "using",    "based"};
    std::vector<std::string> terms;
    for (const std::string_view word : text::runs_of(folded, text::is_letter))
        if (text::length(word) >= SHORTEST && std::ranges::find(STOP_WORDS, word) == std::end(STOP_WORDS))
            terms.emplace_back(word);
    return terms;
}

std::vector<std::string> title_words(std::string_view folded)
{
    constexpr std::size_t SHORTEST = 3;
    std::vector<std::string> words;
    for (const std::string_view word : text::words(folded))
        if (word.size() >= SHORTEST)
            words.emplace_back(word);
    return words;
}

}
