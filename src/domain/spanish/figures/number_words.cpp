/*
 * Cuts a text into words, signs and figures, and reads the number that starts at a given token, in
 * digits or in Spanish or English words. figure_tokens goes first, and number_at then works on its
 * tokens by index, with words_below_thousand reading the parts that are spelled out. A read number
 * carries how many tokens it took, so that a caller can go on right behind it. Both must be given
 * the same language, as it decides how figures are found and which words count.
 */
#include "domain/spanish/figures/number_words.h"

#include "core/text.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace vellamor
{

namespace
{

using Numbers = std::map<std::string_view, double>;

// The keys have no accents, as the words of the tokens come out of plain_letters: "dieciséis" must
// be listed as "dieciseis". Compounds from 16 to 29 are single words and need entries of their
// own.
const Numbers SPANISH = {{"cero", 0},
                         {"un", 1},
                         {"uno", 1},
                         {"una", 1},
                         {"dos", 2},
                         {"tres", 3},
                         {"cuatro", 4},
                         {"cinco", 5},
                         {"seis", 6},
                         {"siete", 7},
                         {"ocho", 8},
                         {"nueve", 9},
                         {"diez", 10},
                         {"once", 11},
                         {"doce", 12},
                         {"trece", 13},
                         {"catorce", 14},
                         {"quince", 15},
                         {"dieciseis", 16},
                         {"diecisiete", 17},
                         {"dieciocho", 18},
                         {"diecinueve", 19},
                         {"veinte", 20},
                         {"veintiun", 21},
                         {"veintiuno", 21},
                         {"veintiuna", 21},
                         {"veintidos", 22},
                         {"veintitres", 23},
                         {"veinticuatro", 24},
                         {"veinticinco", 25},
                         {"veintiseis", 26},
                         {"veintisiete", 27},
                         {"veintiocho", 28},
                         {"veintinueve", 29},
                         {"treinta", 30},
                         {"cuarenta", 40},
                         {"cincuenta", 50},
                         {"sesenta", 60},
                         {"setenta", 70},
                         {"ochenta", 80},
                         {"noventa", 90},
                         {"cien", 100},
                         {"ciento", 100},
                         {"doscientos", 200},
                         {"doscientas", 200},
                         {"trescientos", 300},
                         {"trescientas", 300},
                         {"cuatrocientos", 400},
                         {"cuatrocientas", 400},
                         {"quinientos", 500},
                         {"quinientas", 500},
                         {"seiscientos", 600},
                         {"seiscientas", 600},
                         {"setecientos", 700},
                         {"setecientas", 700},
                         {"ochocientos", 800},
                         {"ochocientas", 800},
                         {"novecientos", 900},
                         {"novecientas", 900}};
const Numbers ENGLISH = {
    {"zero", 0},     {"a", 1},          {"an", 1},        {"one", 1},       {"two", 2},       {"three", 3},
    {"four", 4},     {"five", 5},       {"six", 6},       {"seven", 7},     {"eight", 8},     {"nine", 9},
    {"ten", 10},     {"eleven", 11},    {"twelve", 12},   {"thirteen", 13}, {"fourteen", 14}, {"fifteen", 15},
    {"sixteen", 16}, {"seventeen", 17}, {"eighteen", 18}, {"nineteen", 19}, {"twenty", 20},   {"thirty", 30},
    {"forty", 40},   {"fifty", 50},     {"sixty", 60},    {"seventy", 70},  {"eighty", 80},   {"ninety", 90},
    {"hundred", 100}};
// Shared by both languages and looked up only behind a number: "dos docenas" is 2 * 12 = 24.
const Numbers MULTIPLES = {{"mil", 1e3},        {"millon", 1e6},  {"millones", 1e6}, {"thousand", 1e3},
                           {"million", 1e6},    {"billion", 1e9}, {"docena", 12},    {"docenas", 12},
                           {"par", 2},          {"decena", 10},   {"decenas", 10},   {"centenar", 100},
                           {"centenares", 100}, {"dozen", 12}};

std::optional<double> value_in(const Numbers& numbers, std::string_view word)
{
    const auto known = numbers.find(word);
    return known == numbers.end() ? std::nullopt : std::optional(known->second);
}

// A place past the end gives an empty word, and so does a figure in digits. Neither is in the
// tables, so callers may look ahead without checking bounds.
std::string_view word_at(const std::vector<FigureToken>& tokens, std::size_t at)
{
    return at < tokens.size() ? std::string_view(tokens[at].word) : std::string_view();
}

// Up to 999: each part is smaller than the last digit of the one before it, as in "ciento treinta y cinco".
std::optional<ReadNumber> words_below_thousand(const std::vector<FigureToken>& tokens, std::size_t at,
                                               TextLanguage language)
{
    const bool is_english = language == TextLanguage::ENGLISH;
    const Numbers& numbers = is_english ? ENGLISH : SPANISH;
    ReadNumber number = {.rounding = 0.5, .in_words = true};
    // The next word must be worth less than this. It starts at 1000 and shrinks with each word:
    // after "ciento" it is 100, after "treinta" 10, after "cinco" 0, which ends the number at 135.
    double room = 1000;
    for (std::size_t next = at; next < tokens.size();) {
        // "treinta y cinco" is one number, "dos y tres" are two.
        const std::string& joint = tokens[next].word;
        // A joint counts only where the number can still go on: "y" or "-" after tens, "and" after
        // a hundred, as in "two hundred and five".
        const bool is_joined =
            next > at && (is_english ? (joint == "-" && room == 10) || (joint == "and" && room == 100)
                                     : joint == "y" && room == 10);
        // Stepping over the joint does no harm if no number follows, since the length is only set
        // once a word has been taken. "treinta y" before some other word stays 30 with a length of
        // 1.
        next += is_joined ? 1 : 0;
        const auto value = value_in(numbers, word_at(tokens, next));
        if (!value)
            break;
        // English multiplies where Spanish has a word for each hundred: "two hundred" is 2 * 100,
        // and then there is room for 99 more. This has to come before the test for room, which 100
        // would fail.
        if (*value == 100 && is_english && number.length > 0 && number.value < 10) {
            number.value *= 100;
            // Zero counts only as the first word. Within a number it would add nothing and still
            // lengthen it.
            room = 100;
        } else if (*value < room && (next == at || *value > 0)) {
            // An article within a number would begin the next one: "cien un".
            number.value += *value;
            // Only round tens from 20 on leave room for units. Behind "diez" or "veintidos" there
            // is none, so the next number word begins another number.
            room = *value >= 100 ? 100 : *value >= 20 && std::fmod(*value, 10) == 0 ? 10 : 0;
        } else {
            break;
        }
        // Counts from `at`, so a joint that was passed is included: "treinta y cinco" takes 3
        // tokens.
        number.length = ++next - at;
    }
    return number.length > 0 ? std::optional(number) : std::nullopt;
}

}

std::vector<FigureToken> figure_tokens(std::string_view text, TextLanguage language)
{
    const auto figures = find_figures(text, language == TextLanguage::ENGLISH);
    // Both lists must be sorted by where they start. Each iterator moves on only when `at` lands
    // exactly on the start of its entry.
    auto figure = figures.begin();
    const auto names = names_with_digits(text);
    auto name = names.begin();
    std::vector<FigureToken> tokens;
    for (std::size_t at = 0; at < text.size();) {
        // Nor are the words of an address: "salud.es/la-mitad-de-los-ninos".
        if (name != names.end() && name->start == at) {
            // One sign stands in for the whole name, so its digits are never read as numbers, and
            // the words on either side do not become neighbours.
            constexpr std::string_view NAME = "@";
            tokens.push_back({std::string(NAME), at, name->end, {}});
            at = name++->end;
            continue;
        }
        if (figure != figures.end() && figure->start == at) {
            tokens.push_back({{}, at, figure->end, *figure});
            at = figure++->end;
            continue;
        }
        // A word ends where a figure or a name begins, even with no space between them. Otherwise
        // `at` would run past that start and the entry would never be matched.
        const std::size_t limit = std::min(figure != figures.end() ? figure->start : text.size(),
                                           name != names.end() ? name->start : text.size());
        const std::size_t start = at;
        std::string_view character = text::first_characters(text.substr(at), 1);
        while (at < limit && text::is_word_character(text::first_character(character))) {
            // Places are bytes of the text, and a letter may take more than one of them.
            at += character.size();
            character = text::first_characters(text.substr(at), 1);
        }
        if (at == start) {
            // Always moves on by a character, which keeps the loop from standing still. White
            // space leaves no token, while a sign is kept as it is written.
            at += character.size();
            if (!text::is_white_space(text::first_character(character)))
                tokens.push_back({std::string(character), start, at, {}});
        } else {
            tokens.push_back({spoken::plain_letters(text.substr(start, at - start)), start, at, {}});
        }
    }
    return tokens;
}

std::optional<ReadNumber> number_at(const std::vector<FigureToken>& tokens, std::size_t at,
                                    TextLanguage language)
{
    if (at >= tokens.size())
        return std::nullopt;
    // Digits are tried first, then words. "mil" may stand without a number before it, so it starts
    // as 1 with a length of 0, and the multiples below turn that into 1000 and count the word.
    ReadNumber number;
    if (const auto& figure = tokens[at].figure)
        number = {.value = figure->value, .rounding = 0.5 * std::pow(10, -figure->decimals), .length = 1};
    else if (const auto words = words_below_thousand(tokens, at, language))
        number = *words;
    else if (language == TextLanguage::SPANISH && tokens[at].word == "mil")
        number = {.value = 1, .length = 0, .in_words = true};
    else
        return std::nullopt;
    // "dos coma cinco"
    const std::string_view point = word_at(tokens, at + number.length);
    // Only for numbers in words, where the decimals are words of their own.
    if (number.in_words && (point == "coma" || point == "point"))
        if (const auto decimals = words_below_thousand(tokens, at + number.length + 1, language)) {
            // One digit gives tenths and two give hundredths: "dos coma cinco" is 2 + 5 / 10 =
            // 2.5, "dos coma veinticinco" is 2 + 25 / 100 = 2.25.
            const double scale = decimals->value < 10 ? 10 : 100;
            number.value += decimals->value / scale;
            number.rounding = 0.5 / scale;
            number.length += 1 + decimals->length;
        }
    const std::string_view factor_word = word_at(tokens, at + number.length);
    if (const auto factor = value_in(MULTIPLES, factor_word)) {
        // The rounding grows with the value: "1,2 millones" is 1,200,000, give or take 0.05 * 1e6
        // = 50,000.
        number.value *= *factor;
        number.rounding *= *factor;
        ++number.length;
        // "dos mil quinientos" is 2 * 1000 + 500. A rest of 1 is left alone, since "un", "una" and
        // "a" are read as 1 too and may be the article of what comes next.
        if (factor_word == "mil" || factor_word == "thousand")
            if (const auto rest = words_below_thousand(tokens, at + number.length, language);
                rest && rest->value > 1) {
                number.value += rest->value;
                number.length += rest->length;
            }
        // "tres mil millones"
        if (word_at(tokens, at + number.length) == "millones") {
            // 3 * 1000 from the step above becomes 3e9.
            number.value *= 1e6;
            ++number.length;
        }
    }
    return number;
}

}
