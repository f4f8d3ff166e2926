#include "editorial/documents/joined_lines.h"

#include "core/pattern.h"
#include "core/text.h"

#include <algorithm>
#include <cmath>

namespace vellamor::editorial
{

namespace
{

// Of the width of the page.
constexpr double FULL = 0.87;
constexpr double NEARLY_FULL = 0.8;
// Shorter lines are told from a list only where there are many.
constexpr std::size_t SHORT = 35;
constexpr std::size_t SHORTEST = 22;
constexpr std::size_t MANY = 8;

bool ends_sentence(std::string_view line)
{
    static const Pattern end(R"( [.!?…:] [»”"')\]]*+ [\d¹²³⁰⁴-⁹]*+ $ )");
    return end.occurs_in(line);
}

bool begins_item(std::string_view line)
{
    static const Pattern item(
        R"( ^ (?: (?: [\-–—•·▪◦*] | \d{1,3} [.)] | \p{L} \) ) \s | \p{Lu} [^.,:;]{0,24} : (?: \s | $ ) ) )");
    return item.occurs_in(line);
}

// What stands before a name within a sentence.
bool leads_on(std::string_view line)
{
    static const Pattern word(
        R"( (?i) (?: , | \b (?: al? | como | con | de | del | desde | doctora? | e | el | en | entre | es | hasta | hospital | las? | los | o | para | por | profesora? | que | según | señora? | sin | sobre | sus? | una? | y ) ) $ )");
    return word.occurs_in(line);
}

bool begins_small(std::string_view line)
{
    static const Pattern small(R"( ^ [«“"'(¿¡]? \p{Ll} )");
    return small.occurs_in(line);
}

bool is_divided(std::string_view line, std::string_view next)
{
    static const Pattern end(R"( [\p{L}\d] [-‐] $ )");
    static const Pattern start(R"( ^ [\p{L}\d] )");
    return end.occurs_in(line) && start.occurs_in(next);
}

// "o ≥", before its figure, and "Antes de una", before a small letter.
bool is_cut_off(std::string_view line, bool goes_on_small)
{
    static const Pattern sign(R"( [≥≤<>=±×~] $ )");
    return sign.occurs_in(line) || (goes_on_small && !line.ends_with(',') && leads_on(line));
}

struct Line {
    std::string_view text;
    // How much of the page's width the line before would take with the next word. Letters differ in their
    // width.
    double filled = 0;
    bool ended_before = false;
    bool is_small = false;

    bool is_full() const { return filled > FULL; }

    bool is_open() const { return is_full() && !ended_before; }
};

std::vector<Line> measured(const std::vector<std::string_view>& lines, std::size_t width)
{
    std::vector<Line> measured;
    for (const std::string_view text : lines) {
        Line line{.text = text, .is_small = begins_small(text)};
        if (!measured.empty()) {
            const std::string_view last = measured.back().text;
            const std::string_view first_word = text.substr(0, text.find(' '));
            line.filled = static_cast<double>(text::length(last) + 1 + text::length(first_word)) /
                          static_cast<double>(width);
            line.ended_before = ends_sentence(last);
        }
        measured.push_back(line);
    }
    return measured;
}

// As full as most lines are that go on in mid-sentence.
double usually_filled(const std::vector<Line>& lines)
{
    std::vector<double> full;
    for (const Line& line : lines)
        if (line.filled > NEARLY_FULL && line.is_small && !line.ended_before)
            full.push_back(line.filled);
    std::ranges::sort(full);
    return full.empty() ? 1 : full[full.size() / 20];
}

}

std::vector<std::string> joined_lines(const std::vector<std::string_view>& texts)
{
    std::size_t width = 1;
    for (const std::string_view text : texts)
        width = std::max(width, text::length(text));
    const std::vector<Line> lines = measured(texts, width);
    const double usual = usually_filled(lines);
    const auto open = std::ranges::count_if(lines, &Line::is_open);
    const auto open_and_small =
        std::ranges::count_if(lines, [](const Line& line) { return line.is_open() && line.is_small; });
    const bool is_prose = open_and_small > 0 && open_and_small * 2 >= open;
    const bool is_column =
        lines.size() >= MANY &&
        static_cast<std::size_t>(std::ranges::count_if(lines, &Line::is_full)) * 2 > lines.size();
    const bool is_wide = width >= (is_column ? SHORTEST : SHORT);
    std::vector<std::string> joined;
    bool is_within = false;
    for (std::size_t at = 0; at < lines.size(); ++at) {
        const Line& line = lines[at];
        const std::string_view last = at > 0 ? lines[at - 1].text : std::string_view();
        const bool divided = at > 0 && is_divided(last, line.text);
        const bool is_overfull = line.filled >= usual;
        const bool goes_on =
            leads_on(last) || (is_overfull && text::is_digit(text::first_character(line.text)));
        const bool is_part =
            is_wide && line.is_full() &&
            (line.is_small || (is_prose && (line.is_open() ? goes_on : is_within && is_overfull)));
        is_within =
            at > 0 && !begins_item(line.text) && (divided || is_part || is_cut_off(last, line.is_small));
        if (!is_within) {
            joined.emplace_back(line.text);
        } else if (divided) {
            // "COVID-" and "19" keep it.
            if (line.is_small)
                joined.back().resize(joined.back().size() -
                                     (joined.back().ends_with('-') ? 1 : std::string_view("‐").size()));
            joined.back() += line.text;
        } else {
            joined.back() += " " + std::string(line.text);
        }
    }
    return joined;
}

}
