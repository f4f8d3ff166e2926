#include "domain/strategies.h"

#include "core/error.h"
#include "core/text.h"
#include "core/url.h"

#include <boost/algorithm/string/replace.hpp>
#include <fmt/format.h>

#include <algorithm>

namespace vellamor::strategies
{

namespace
{

constexpr std::size_t LONGEST_QUERY = 4000;
constexpr std::string_view FIELDS =
    "id,doi,title,display_name,publication_year,publication_date,ids,language,"
    "primary_location,type,authorships,biblio,is_retracted,"
    "abstract_inverted_index,funders";

bool is_control(char32_t character)
{
    return character < 0x20 || (character >= 0x7F && character < 0xA0);
}

void require_length(std::string_view query)
{
    if (query.empty())
        throw AppError::invalid_input("La consulta está vacía.");
    if (text::length(query) > LONGEST_QUERY)
        throw AppError::invalid_input("La consulta supera los 4.000 caracteres.");
}

std::string_view without_question_mark(std::string_view query)
{
    query = text::trim(query);
    return query.substr(std::min(query.find_first_not_of('?'), query.size()));
}

// Control characters and those of the list become blanks, which are then single.
std::string cleaned(std::string_view term, std::u32string_view unwanted)
{
    std::u32string characters = text::to_characters(term);
    for (char32_t& character : characters)
        if (is_control(character) || unwanted.find(character) != unwanted.npos)
            character = U' ';
    return text::join(text::split_white_space(text::from_characters(characters)), " ");
}

std::string lower_ascii(std::string_view text)
{
    std::string result(text);
    for (char& character : result)
        if (character >= 'A' && character <= 'Z')
            character += 'a' - 'A';
    return result;
}

// The marker that begins there, of a query in small letters.
std::optional<RecencyMarker> marker_at(std::string_view query, std::size_t start, std::size_t number)
{
    constexpr std::string_view UNIT = " days\"[";
    constexpr std::string_view TAGS[] = {"dp",           "edat",          "crdt",
                                         "date - entry", "date - create", "date - publication"};
    const std::size_t unit = std::min(query.find_first_not_of("0123456789", number), query.size());
    const auto days = text::to_number<std::uint32_t>(query.substr(number, unit - number));
    if (!days || !query.substr(unit).starts_with(UNIT))
        return std::nullopt;
    const std::size_t tag = unit + UNIT.size();
    const std::size_t end = query.find(']', tag);
    if (end == query.npos || std::ranges::find(TAGS, query.substr(tag, end - tag)) == std::end(TAGS))
        return std::nullopt;
    return RecencyMarker{start, end + 1, *days};
}

}

void validate_query(std::string_view query)
{
    query = text::trim(query);
    require_length(query);
    if (std::ranges::any_of(text::to_characters(query), [](char32_t character) {
            return is_control(character) && character != U'\t' && character != U'\n';
        }))
        throw AppError::invalid_input("La consulta contiene caracteres de control.");
    if (std::ranges::count(query, '"') % 2 != 0)
        throw AppError::invalid_input("Hay unas comillas sin cerrar.");
    bool is_quoted = false;
    int depth = 0;
    for (const char character : query) {
        if (character == '"')
            is_quoted = !is_quoted;
        if (!is_quoted)
            depth += character == '(' ? 1 : character == ')' ? -1 : 0;
        if (depth < 0)
            throw AppError::invalid_input("Hay un paréntesis de cierre de más.");
    }
    if (depth > 0)
        throw AppError::invalid_input("Hay un paréntesis sin cerrar.");
}

OpenAlexQuery parse_openalex_query(std::string_view text)
{
    text = without_question_mark(text);
    require_length(text);
    if (std::ranges::any_of(text::to_characters(text), is_control))
        throw AppError::invalid_input("La consulta contiene saltos de línea o caracteres de control.");

    OpenAlexQuery query;
    for (const std::string_view part : text::split(text, '&')) {
        if (text::trim(part).empty())
            continue;
        const std::size_t equals = part.find('=');
        if (equals == part.npos)
            throw AppError::invalid_input(fmt::format("Falta «=» en «{}».", part));
        const std::string_view name = text::trim(part.substr(0, equals));
        const std::string_view value = text::trim(part.substr(equals + 1));
        if (value.empty())
            throw AppError::invalid_input(fmt::format("El parámetro «{}» está vacío.", name));
        auto* const place = name == "search"   ? &query.search
                            : name == "filter" ? &query.filter
                            : name == "sort"   ? &query.sort
                                               : nullptr;
        if (!place)
            throw AppError::invalid_input(fmt::format(
                "OpenAlex: el parámetro «{}» no se admite aquí (solo search, filter y sort).", name));
        if (*place)
            throw AppError::invalid_input(fmt::format("El parámetro «{}» está repetido.", name));
        *place = value;
    }
    if (!query.search && !query.filter)
        throw AppError::invalid_input("La consulta necesita «filter=» o «search=».");
    return query;
}

std::string fill_openalex_dates(std::string_view query, std::string_view from, std::string_view to)
{
    parse_openalex_query(query);
    std::string filled(without_question_mark(query));
    boost::replace_all(filled, "{desde}", from);
    boost::replace_all(filled, "{hasta}", to);
    return filled;
}

std::string openalex_works_url(std::string_view base, std::string_view text, std::uint32_t page_size,
                               std::uint32_t page)
{
    const OpenAlexQuery query = parse_openalex_query(text);
    std::string url = fmt::format("{}/works?per-page={}", base, std::clamp(page_size, 1U, 50U));
    if (page > 0)
        url += fmt::format("&page={}", page + 1);
    for (const auto& [name, value] :
         {std::pair("search", query.search), {"filter", query.filter}, {"sort", query.sort}})
        if (value)
            url += fmt::format("&{}={}", name, url::escape_parameter(*value));
    return fmt::format("{}&select={}", url, FIELDS);
}

std::string sanitize_term(std::string_view term)
{
    return cleaned(term, U"\"()[]«»“”");
}

std::vector<std::string> clean_openalex_terms(const std::vector<std::string>& terms)
{
    std::vector<std::string> kept;
    std::vector<std::string> known;
    for (const std::string& term : terms) {
        std::string clean = cleaned(term, U"!\"&,:={|}");
        std::string folded = lower_ascii(clean);
        if (clean.empty() || std::ranges::find(known, folded) != known.end())
            continue;
        kept.push_back(std::move(clean));
        known.push_back(std::move(folded));
    }
    return kept;
}

std::string join_openalex_terms(const std::vector<std::string>& clean_terms)
{
    return fmt::format("\"{}\"", fmt::join(clean_terms, "\"|\""));
}

std::optional<RecencyMarker> parse_recency_days(std::string_view query)
{
    constexpr std::string_view BEGINNING = "\"last ";
    const std::string folded = lower_ascii(query);
    for (std::size_t at = 0; (at = folded.find(BEGINNING, at)) != folded.npos; ++at)
        if (const auto marker = marker_at(folded, at, at + BEGINNING.size()))
            return marker;
    return std::nullopt;
}

std::string with_recency_days(std::string_view query, std::uint32_t days)
{
    const std::string marker = fmt::format("\"last {} days\"[edat]", std::clamp(days, 1U, LONGEST_RECENCY));
    if (const auto old = parse_recency_days(query))
        return fmt::format("{}{}{}", query.substr(0, old->start), marker, query.substr(old->end));
    return fmt::format("({}) AND {}", text::trim(query), marker);
}

}
