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

// An office has its number printed under "Teléfono" too. A mobile phone is somebody's.
bool is_own_phone(std::string_view head, std::string_view number)
{
    static const Pattern mobile(R"( (?i) ^ (?: wh?ats?app | wasap | wsp | m[oó]vil | cel | mobile ) )");
    static const Pattern written(R"( ^ (?: (?: \+ | 00 ) 34 \h* )? [67] )");
    return mobile.occurs_in(head) || written.occurs_in(number);
}

// A cell in quotation marks may have the separator in it.
std::vector<std::string_view> cells_of(std::string_view line, char separator)
{
    std::vector<std::string_view> cells;
    for (std::size_t start = 0; start <= line.size();) {
        const std::size_t quoted = line.find_first_not_of(' ', start);
        const bool is_quoted = quoted != std::string_view::npos && line[quoted] == '"';
        const std::size_t closing = is_quoted ? line.find('"', quoted + 1) : std::string_view::npos;
        const std::size_t end =
            std::min(line.find(separator, closing == std::string_view::npos ? start : closing), line.size());
        std::string_view cell = text::trim(line.substr(start, end - start));
        if (cell.size() > 1 && cell.front() == '"' && cell.back() == '"')
            cell = text::trim(cell.substr(1, cell.size() - 2));
        cells.push_back(cell);
        start = end + 1;
    }
    return cells;
}

// Commas and semicolons stand in sentences too.
bool is_sure_separator(char separator)
{
    return separator == '\t' || separator == '|';
}

std::string_view line_at(std::string_view text, std::size_t position)
{
    const std::string_view rest = text.substr(std::min(position, text.size()));
    return rest.substr(0, rest.find('\n'));
}

struct Table {
    char separator = 0;
    std::vector<std::string_view> heads;
    std::vector<const Column*> columns;
};

// Whether a table begins with this line.
std::optional<Table> table_from(std::string_view line, std::string_view next)
{
    // A head is short, and so are the tables that people paste.
    constexpr std::size_t LONGEST_HEAD = 400;
    if (line.size() > LONGEST_HEAD)
        return std::nullopt;
    for (const char separator : {'\t', '|', ';', ','}) {
        if (line.find(separator) == std::string_view::npos)
            continue;
        Table table = {separator, cells_of(line, separator), {}};
        std::ranges::transform(table.heads, std::back_inserter(table.columns), column_of);
        const bool is_known =
            std::ranges::any_of(table.columns, [](const Column* column) { return column != nullptr; });
        if (is_known &&
            (is_sure_separator(separator) || cells_of(next, separator).size() == table.heads.size()))
            return table;
    }
    return std::nullopt;
}

void find_in_row(std::string_view text, const Table& table, const std::vector<std::string_view>& cells,
                 Matches& matches)
{
    const std::size_t known = matches.size();
    bool has_own_datum = false;
    for (std::size_t at = 0; at < std::min(cells.size(), table.columns.size()); ++at) {
        const Column* const column = table.columns[at];
        if (!column || !column->cell.occurs_in(cells[at]) || !may_be(*column, cells[at]))
            continue;
        const bool is_phone = &column->rule == &rules::PHONE_ES_LABELLED;
        const bool is_own =
            is_phone ? is_own_phone(table.heads[at], cells[at]) : &column->rule != &rules::NAME_FIELD;
        has_own_datum |= is_own;
        const std::size_t start = cells[at].data() - text.data();
        matches.push_back(
            {is_phone && is_own ? &rules::PHONE_IN_TABLE : &column->rule, {start, start + cells[at].size()}});
    }
    if (!has_own_datum)
        return;
    for (DetectorMatch& match : std::span(matches).subspan(known))
        if (match.rule == &rules::NAME_FIELD)
            match.rule = &rules::NAME_IN_TABLE;
}

}

void find_in_tables(std::string_view text, Matches& matches)
{
    std::optional<Table> table;
    for (std::size_t position = 0; position < text.size();) {
        const std::string_view line = line_at(text, position);
        position += line.size() + 1;
        if (table) {
            const auto cells = cells_of(line, table->separator);
            const bool goes_on =
                is_sure_separator(table->separator) ? cells.size() > 1 : cells.size() == table->heads.size();
            if (goes_on) {
                find_in_row(text, *table, cells, matches);
                continue;
            }
        }
        table = table_from(line, line_at(text, position));
    }
}

}
