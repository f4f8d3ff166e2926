#include "core/text.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/phone_words.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// What the head of a column says about the cells below it.
struct Column {
    const Rule& rule;
    Pattern head;
    Pattern cell;
};

const Column* column_of(std::string_view head)
{
    static const Column columns[] = {
        {rules::MRN,
         Pattern(
             R"( (?i) ^ (?: N\.?H\.?C\.? | H\.?C\.? | (?: n\.?[ºo°]\s*(?:de\s+)? )? (?: historia
            | H[ªa] ) (?: \s+cl[ií]n\p{L}*\.? )? ) $ )"),
         Pattern(R"( ^ [A-Z]{0,3} [-/]? \d [\d.]{3,14} $ )")},
        {rules::HEALTH_CARD,
         Pattern(
             R"( (?i) ^ (?: (?: n\.?[ºo°]\s*(?:de\s+)? )? (?: tarjeta(?:\s+sanitaria)? | S\.?S\.? )
            | CIPA? (?: -SNS )? | SIP | TSI | TIS | NUHSA | NUSS | NASS ) $ )"),
         Pattern(R"( ^ (?= .* \d{4} ) [A-Z\d\h/-]{7,24} $ )")},
        {rules::ES_DNI_LABELLED,
         Pattern(R"( (?i) ^ (?: D\.?N\.?I\.? | N\.?I\.?[FE]\.? | DNI\h*/\h*NIE | documento ) $ )"),
         Pattern(R"( (?i) ^ [XYZ]? \d [\d.]{6,9} [\h-]? [A-Z]? $ )")},
        {rules::PHONE_ES_LABELLED, Pattern("(?i) ^ (?: " + phone_words() + ") \\.? $"),
         Pattern(R"( ^ \+? \d [\d\h.-]{7,18} \d $ )")},
        {rules::BIRTH_DATE,
         Pattern(
             R"( (?i) ^ (?: f(?:ec(?:ha)?)?\.? \h* (?:de\h+)? n(?:ac(?:imiento|\.)?)?\.? | nacimiento
            | nac\.? ) $ )"),
         Pattern(R"( ^ \d{1,4} [/.-] \d{1,2} [/.-] \d{2,4} $ | ^ (?: 19 | 20 ) \d{2} $ )")},
        {rules::NAME_FIELD,
         Pattern(
             R"( (?i) ^ (?: paciente | (?: primer | segundo )? \h* apellidos? (?: \h* [12] | \h* (?: y
            | , ) \h* nombre )? | nombre (?: \h+ y \h+ apellidos )? ) $ )"),
         Pattern(R"( ^ \p{Lu} \p{L}+ [\p{L}\h,.ªº'-]{0,60} $ )")},
    };
    const auto found =
        std::ranges::find_if(columns, [&](const Column& column) { return column.head.occurs_in(head); });
    return found == std::end(columns) ? nullptr : found;
}

// Under "Nombre" may stand a medicine.
bool may_be(const Column& column, std::string_view cell)
{
    return &column.rule != &rules::NAME_FIELD ||
           std::ranges::any_of(text::words(cell),
                               [](std::string_view word) { return known_word(word).is_name(); });
}

std::vector<std::string_view> cells_of(std::string_view line)
{
    std::vector<std::string_view> cells;
    for (const std::string_view cell :
         text::split(line, line.find('\t') != std::string_view::npos ? '\t' : '|'))
        cells.push_back(text::trim(cell));
    return cells;
}

}

void find_in_tables(std::string_view text, Matches& matches)
{
    // A head is short, and so are the tables that people paste.
    constexpr std::size_t LONGEST_HEAD = 400;
    std::vector<const Column*> columns;
    for (std::size_t position = 0; position < text.size();) {
        const std::string_view line = text.substr(position, text.find('\n', position) - position);
        position += line.size() + 1;
        if (line.find_first_of("\t|") == std::string_view::npos) {
            columns.clear();
            continue;
        }
        const auto cells = cells_of(line);
        if (columns.empty()) {
            if (line.size() <= LONGEST_HEAD)
                std::ranges::transform(cells, std::back_inserter(columns), column_of);
            if (std::ranges::all_of(columns, [](const Column* column) { return !column; }))
                columns.clear();
            continue;
        }
        for (std::size_t at = 0; at < std::min(cells.size(), columns.size()); ++at) {
            const Column* const column = columns[at];
            if (!column || !column->cell.occurs_in(cells[at]) || !may_be(*column, cells[at]))
                continue;
            const std::size_t start = cells[at].data() - text.data();
            matches.push_back({&column->rule, {start, start + cells[at].size()}});
        }
    }
}

}
