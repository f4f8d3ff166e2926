/*
 * Cuts a text into sentences, returned as trimmed views into it, so the text has to outlive them.
 * split_sentences walks from mark to mark; ends_at decides whether the mark closes the sentence
 * begun at start, with is_abbreviated ruling out stops that belong to a word. If it closes, quotes
 * and brackets behind it are taken along and the next sentence begins after them.
 */
#include "domain/spanish/claims/sentences.h"

#include "core/text.h"

#include <algorithm>

namespace vellamor::claims
{

namespace
{

// The stop of "Dr." and of "J. García" ends nothing.
bool is_abbreviated(std::string_view before)
{
    constexpr std::string_view ABBREVIATIONS[] = {"dr",  "dra", "sr",  "sra", "srta", "prof",  "p",  "ej",
                                                  "etc", "vs",  "fig", "núm", "num",  "aprox", "al", "pág",
                                                  "pag", "art", "ed",  "vol", "n",    "cf",    "ee", "uu",
                                                  "st",  "mr",  "mrs", "e",   "g",    "i"};
    const auto words = text::runs_of(before, text::is_letter);
    // A word counts only if it touches the stop: in "en 2010." the last letters are "en", so that
    // stop may end the sentence.
    if (words.empty() || words.back().end() != before.end())
        return false;
    const std::string_view word = words.back();
    return (text::length(word) == 1 && text::is_upper_case(text::first_character(word))) ||
           std::ranges::find(ABBREVIATIONS, text::lower(word)) != std::end(ABBREVIATIONS);
}

// Takes the text from the beginning of the sentence to behind the mark.
bool ends_at(std::string_view sentence, std::string_view mark, std::string_view rest)
{
    if (mark == "\n" || rest.empty())
        return true;
    const bool is_stop = mark == ".";
    // The stop in "3.5" is followed by a digit and ends nothing. Of "..." only the last stop can
    // pass, and as it has a stop before it and no letter, it isn't taken for an abbreviation.
    if (!text::is_white_space(text::first_character(rest)) && !rest.starts_with('"') &&
        !rest.starts_with("»") && !(is_stop && rest.starts_with(')')))
        return false;
    // In bytes, and more than any listed abbreviation has, so that a longer word cut off here
    // can't look like one.
    constexpr std::size_t LONGEST_ABBREVIATION = 12;
    sentence.remove_suffix(mark.size());
    return !is_stop || !is_abbreviated(sentence.substr(sentence.size() -
                                                       std::min(sentence.size(), LONGEST_ABBREVIATION)));
}

// Quotation marks and brackets behind the end of a sentence belong to it.
std::size_t length_of_closing(std::string_view text)
{
    constexpr std::u32string_view CLOSING = U"\")»”";
    std::size_t length = 0;
    for (std::string_view next = text::first_characters(text, 1);
         !next.empty() && CLOSING.find(text::first_character(next)) != CLOSING.npos;
         next = text::first_characters(text.substr(length), 1))
        length += next.size();
    return length;
}

}

std::vector<std::string_view> split_sentences(std::string_view text)
{
    constexpr std::string_view MARKS[] = {"\n", ".", "!", "?", "…"};
    std::vector<std::string_view> sentences;
    const auto add = [&](std::string_view candidate) {
        const std::string_view sentence = text::trim(candidate);
        std::size_t letters = 0;
        for (const std::string_view word : text::words(sentence))
            letters += text::length(word);
        // Drops leftovers such as the number of a list item: "2. Tome agua" yields only "Tome
        // agua", as "2." has a single character in its words.
        if (letters >= 2)
            sentences.push_back(sentence);
    };
    std::size_t start = 0;
    for (std::size_t at = 0; (at = text.find_first_of("\n.!?\xE2", at)) != text.npos;) {
        const auto* const mark = std::ranges::find_if(
            MARKS, [&](std::string_view known) { return text.substr(at).starts_with(known); });
        // The byte E2 begins "…", but also "–" and "“", which are no marks and are stepped over.
        if (mark == std::end(MARKS)) {
            ++at;
            continue;
        }
        at += mark->size();
        if (!ends_at(text.substr(start, at - start), *mark, text.substr(at)))
            continue;
        at += length_of_closing(text.substr(at));
        add(text.substr(start, at - start));
        start = at;
    }
    add(text.substr(start));
    return sentences;
}

}
