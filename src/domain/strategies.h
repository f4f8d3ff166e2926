#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The texts of search strategies: queries for PubMed, and for OpenAlex as "search=…&filter=…&sort=…". What is
// wrong with one is told by an INVALID_INPUT whose message is a sentence for the user.
namespace vellamor::strategies
{

// The same days for both services.
inline constexpr std::uint32_t LONGEST_RECENCY = 3650;

void validate_query(std::string_view query);

// Values as they were typed, not escaped. There is a search or a filter.
struct OpenAlexQuery {
    std::optional<std::string> search;
    std::optional<std::string> filter;
    std::optional<std::string> sort;
};

OpenAlexQuery parse_openalex_query(std::string_view query);

// Puts the days, written 2026-03-01, in the places of {desde} and {hasta}.
std::string fill_openalex_dates(std::string_view query, std::string_view from, std::string_view to);

// Asks for 1 to 50 works.
std::string openalex_works_url(std::string_view base, std::string_view query, std::uint32_t page_size,
                               std::uint32_t page = 0);

// A term for a PubMed query, without what has a meaning there.
std::string sanitize_term(std::string_view term);
// Terms for an OpenAlex filter: those that differ, without what has a meaning there.
std::vector<std::string> clean_openalex_terms(const std::vector<std::string>& terms);
// Finds any of them: "asthma"|"heart failure".
std::string join_openalex_terms(const std::vector<std::string>& clean_terms);

// Where a PubMed query says how new the works have to be: "last 90 days"[edat].
struct RecencyMarker {
    std::size_t start = 0;
    std::size_t end = 0;
    std::uint32_t days = 0;
};

std::optional<RecencyMarker> parse_recency_days(std::string_view query);
// One day at least, ten years at most. It takes the place of the marker that the query has.
std::string with_recency_days(std::string_view query, std::uint32_t days);

}
