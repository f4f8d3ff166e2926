/*
 * Finds the numbers in a text and tells which are percentages, years or confidence levels. The
 * search goes from left to right, jumping over names and addresses that contain digits. For each
 * number left it first settles how far it reaches, then rewrites it with a plain decimal point,
 * and only then converts it. Whether point or comma marks the decimals is the caller's choice,
 * though a number that makes sense only the other way is still read. The later questions about a
 * figure use its byte positions, so they need the very text it was found in.
 */
#include "domain/spanish/figures/figures.h"

#include "core/text.h"

#include <algorithm>
#include <optional>
#include <span>

namespace vellamor
{

namespace
{

// Journals write "0·70" too, with one of several dots.
constexpr std::string_view RAISED_POINTS[] = {"·", "∙", "⋅"};
// Between thousands, and before a percent sign.
constexpr std::string_view BLANKS[] = {" ", "\u00A0", "\u2009", "\u202F"};

bool is_digit_at(std::string_view text, std::size_t at)
{
    return at < text.size() && text::is_digit(text[at]);
}

std::size_t after_digits(std::string_view text, std::size_t at)
{
    // When the digits run to the end of the text the search gives npos, which is cut down to the
    // text's length.
    return std::min(text.find_first_not_of("0123456789", at), text.size());
}

// Where the text goes on behind one of these; nothing when there is none.
template <std::size_t count>
std::optional<std::size_t> after(std::string_view text, std::size_t at,
                                 const std::string_view (&marks)[count])
{
    // A place behind the end is pulled back to it, since substr throws there.
    for (const std::string_view mark : marks)
        if (text.substr(std::min(at, text.size())).starts_with(mark))
            return at + mark.size();
    return std::nullopt;
}

char32_t character_before(std::string_view text, std::size_t at)
{
    std::size_t start = at;
    // Steps back over UTF-8 continuation bytes, those of the form 10xxxxxx, to the byte that
    // begins the character. The "ñ" of "ñ3" takes two bytes, and looking at the last one alone
    // wouldn't show a letter. At the beginning of the text the result is a null character.
    while (start > 0 && (static_cast<unsigned char>(text[--start]) & 0xC0) == 0x80) {
    }
    return start < at ? text::first_character(text.substr(start, at - start)) : U'\0';
}

bool belongs_to_a_name(std::string_view text, std::size_t start)
{
    constexpr std::string_view HYPHENS[] = {"-", "\u2010", "\u2011"};
    // A hyphen ties the digits to a name only when a letter comes before it: the 6 of "IL-6" is
    // dropped, while the 20 of "10-20" and the 5 of "y -5" stay figures.
    for (const std::string_view hyphen : HYPHENS)
        if (text.substr(0, start).ends_with(hyphen))
            return text::is_letter(character_before(text, start - hyphen.size()));
    return text::is_letter(character_before(text, start));
}

// "10 000": one to three digits, and then three each time.
std::size_t after_groups(std::string_view text, std::size_t start, std::size_t end)
{
    // More than three digits can't begin a grouped number, so "2019 450" stays a year and a count.
    if (end - start > 3)
        return end;
    while (const auto group = after(text, end, BLANKS)) {
        const std::size_t group_end = after_digits(text, *group);
        // A group needs exactly three digits with no letter right behind them. "1 299 más" becomes
        // 1299, but in "10 400mg" the 10 stands alone. The end moves only once a group is
        // accepted, so a blank that leads to none is left outside the number.
        if (group_end - *group != 3 || text::is_letter(text::first_character(text.substr(group_end))))
            break;
        end = group_end;
    }
    return end;
}

// A mark belongs to the number only when a digit follows, so the full stop after "en 2019." stays
// outside. Any run of marks and digits is taken whole, even "1.2.3", so that plain_number can
// refuse it as one piece instead of its parts passing for figures.
std::size_t end_of_number(std::string_view text, std::size_t start)
{
    constexpr std::string_view MARKS[] = {".", ",", RAISED_POINTS[0], RAISED_POINTS[1], RAISED_POINTS[2]};
    const std::size_t whole = after_digits(text, start);
    std::size_t end = whole;
    for (auto next = after(text, end, MARKS); next && is_digit_at(text, *next);
         next = after(text, end, MARKS))
        end = after_digits(text, *next);
    return end == whole ? after_groups(text, start, end) : end;
}

// Whether the mark stands between thousands: three digits follow it each time, and no lone zero comes first.
bool parts_thousands(std::string_view number, char mark, char decimal)
{
    // In "1.234,5", split at the point, the second part is "234,5", and "234" before the comma has
    // three digits, so the point groups. In "3.5" the part has one digit, and "0.875" begins with
    // a lone zero, so there the point marks decimals.
    const auto parts = text::split(number, mark);
    return parts.size() > 1 && parts.front() != "0" &&
           std::all_of(parts.begin() + 1, parts.end(),
                       [&](std::string_view part) { return part.substr(0, part.find(decimal)).size() == 3; });
}

// The number with a point before its decimals, or nothing when it can't be read as one.
std::optional<std::string> plain_number(std::string number, bool point_decimal)
{
    const char decimal = point_decimal ? '.' : ',';
    const char grouping = point_decimal ? ',' : '.';
    for (const std::string_view blank : BLANKS)
        for (std::size_t at = 0; (at = number.find(blank)) != number.npos;)
            number.erase(at, blank.size());
    // A raised point takes several bytes and becomes the one-byte decimal mark of the language.
    // Only the first of each sort is replaced; a second one remains and makes the final check
    // fail.
    for (const std::string_view point : RAISED_POINTS)
        if (const std::size_t at = number.find(point); at != number.npos)
            number.replace(at, point.size(), 1, decimal);
    if (parts_thousands(number, grouping, decimal))
        std::erase(number, grouping);
    // Mexico and others write "4,000 mg", and nobody writes a lone four with three noughts.
    else if (!point_decimal && number.ends_with(",000") && number.find('.') == number.npos &&
             parts_thousands(number, decimal, grouping))
        std::erase(number, decimal);
    // The grouping marks are gone by now, so what is left counts as decimal whichever it is: "3.5"
    // in Spanish and "3,5" in English both give 3.5. This has to come after the thousands are
    // settled, as it makes point and comma alike.
    std::ranges::replace(number, ',', '.');
    // Two points left over, as in "1.2.3", mean that it is no number.
    const bool is_plain = std::ranges::all_of(
        number, [](char character) { return text::is_digit(character) || character == '.'; });
    return is_plain && std::ranges::count(number, '.') <= 1 ? std::optional(number) : std::nullopt;
}

bool is_percent(std::string_view text, std::size_t end)
{
    // Enough for the longest sign, "por ciento" with its ten characters, without lowering the
    // whole rest of the text for each figure.
    constexpr std::size_t LONGEST_WORD = 12;
    while (const auto next = after(text, end, BLANKS))
        end = *next;
    const std::string behind = text::lower(text::first_characters(text.substr(end), LONGEST_WORD));
    constexpr std::string_view SIGNS[] = {"%", "por ciento", "percent", "per cent"};
    return after(behind, 0, SIGNS).has_value();
}

bool is_one_of(std::string_view word, std::span<const std::string_view> words)
{
    return std::ranges::find(words, word) != words.end();
}

// Both lists are in lower case and are compared exactly, so the text must be lowered first, as
// is_confidence_level does.
constexpr std::string_view CONFIDENCE[] = {"ic", "ci", "cis", "cri", "confianza", "confidence"};
constexpr std::string_view BESIDE_CONFIDENCE[] = {"de",      "del", "al",       "por",       "ciento",
                                                  "percent", "of",  "interval", "intervals", "intervalo",
                                                  "level",   "per", "cent"};

// "95 % IC". In "95 % (IC 90-97)" it is a result with its interval.
bool leads_to_confidence(std::string_view behind)
{
    // The first word that isn't passed over decides: "de confianza" makes a level, and "eficaz"
    // doesn't.
    for (const std::string_view word : text::words(behind.substr(0, behind.find_first_of("(,;:."))))
        if (!is_one_of(word, BESIDE_CONFIDENCE))
            return is_one_of(word, CONFIDENCE);
    return false;
}

// "IC 95 %". In "95 % IC: 90" the interval has its level already.
bool follows_confidence(std::string_view before)
{
    // Reads backwards from the figure. In "intervalo de confianza al 95 %" the "al" is dropped and
    // "confianza" is found.
    auto words = text::words(before);
    while (!words.empty() && is_one_of(words.back(), BESIDE_CONFIDENCE))
        words.pop_back();
    if (words.empty() || !is_one_of(words.back(), CONFIDENCE))
        return false;
    constexpr std::string_view LEVELS[] = {"90", "95", "99"};
    words.pop_back();
    return words.empty() || !is_one_of(words.back(), LEVELS);
}

}

std::vector<Span> names_with_digits(std::string_view text)
{
    // Static, so that the pattern is compiled once. The lookbehind keeps a match from starting
    // inside a word. A list such as "VPH 16 y 18" is one match, so its second number is covered
    // too, whereas the 30 of "VPH 30" isn't among the types and remains a figure.
    static const Pattern names(R"( (?i) (?<! [\w.+-] ) (?:
          (?: covid | sars-cov ) [\h\p{Pd}]? \d{1,2} \b
        # The types of the virus that have a name of their own
        | (?: vph | hpv ) [\h\p{Pd}]? (?<type> (?: 6 | 11 | 16 | 18 | 31 | 33 | 35 | 39 | 45 | 5[12689] | 66 | 68 ) \b )
          (?: (?: , | \h [yeo] | \h and | / ) \h? \g<type> )*+
        | vitaminas? \h b \h \d{1,2} \b
        | [a-z] [a-z0-9+.-]*+ :// \S++
        | www\. \S++
        | 10\.\d{4,9} / \S++
        | [\w.+-]*+ @ \w \S*+
        | (?= \d*+ [a-z] ) (?: [\w-]++ \. )++ [a-z]{2,}+ / \S++
        ) )");
    std::vector<Span> spans;
    for (const Match& match : names.find_all(text))
        spans.push_back(match.front());
    return spans;
}

std::vector<Figure> find_figures(std::string_view text, bool point_decimal)
{
    constexpr std::size_t MOST_DECIMALS = 9;
    std::vector<Figure> figures;
    const auto names = names_with_digits(text);
    auto name = names.begin();
    for (std::size_t start = 0; (start = text.find_first_of("0123456789", start)) != text.npos;) {
        // The names come in the order of the text, so one iterator moving forward is enough.
        // Digits within a name send the search to its end, past all the other digits it holds.
        while (name != names.end() && name->end <= start)
            ++name;
        if (name != names.end() && name->start <= start) {
            start = name->end;
            continue;
        }
        const std::size_t end = end_of_number(text, start);
        const std::string written(text.substr(start, end - start));
        const auto number = plain_number(written, point_decimal);
        const auto value = number ? text::to_number<double>(*number) : std::nullopt;
        // The name check comes after the whole number has been measured, so "B12" loses both
        // digits at once instead of leaving a 2 behind.
        if (value && !belongs_to_a_name(text, start)) {
            // Decimals are counted as written, not from the value: "0.70" has two although it
            // equals 0.7. The cap is applied before the cast, since a long tail of digits could
            // overflow eight bits.
            const std::size_t point = number->find('.');
            const std::size_t decimals = point == number->npos ? 0 : number->size() - point - 1;
            figures.push_back({.text = written,
                               .value = *value,
                               .start = start,
                               .end = end,
                               .percent = is_percent(text, end),
                               .decimals = static_cast<std::uint8_t>(std::min(decimals, MOST_DECIMALS))});
        }
        // Refused numbers are stepped over whole as well. The end lies behind at least one digit,
        // so the loop always moves on.
        start = end;
    }
    return figures;
}

bool is_year(const Figure& figure)
{
    // The length is that of the written form, so "2.019" with its five characters is no year,
    // though its value is 2019. Both 1900 and 2100 count.
    return figure.text.size() == 4 && figure.decimals == 0 && !figure.percent && figure.value >= 1900 &&
           figure.value <= 2100;
}

bool is_confidence_level(std::string_view text, const Figure& figure)
{
    constexpr std::size_t NEAR = 40;
    if (figure.value != 90 && figure.value != 95 && figure.value != 99)
        return false;
    // The smaller of the two is taken off, so a figure at byte 12 starts its window at 0 instead
    // of wrapping round. The window counts bytes, and its far edge may cut a word in two.
    const std::size_t start = figure.start - std::min(figure.start, NEAR);
    return follows_confidence(text::lower(text.substr(start, figure.start - start))) ||
           leads_to_confidence(text::lower(text.substr(figure.end, NEAR)));
}

}
