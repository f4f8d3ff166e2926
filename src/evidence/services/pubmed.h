#pragma once

#include "evidence/services/requests.h"

#include <map>

namespace vellamor::evidence::pubmed
{

// What a search brings: the numbers of the first ones, and how the service has read the query.
struct Found {
    std::vector<std::string> ids;
    std::uint32_t total = 0;
    std::vector<std::string> warnings;
    std::optional<std::string> translation;
};

// Sorted by "relevance" or "pub_date"; without either, what PubMed has got last comes first.
Found search(Requests& requests, std::string_view query, std::string_view sort, std::uint32_t max_results,
             const Patience& patience, std::uint32_t first = 0);
Found read_search(const std::string& answer);

// Those articles that are there, in the order of their numbers. Book chapters are no articles.
std::vector<SourceRecord> fetch(Requests& requests, const std::vector<std::string>& pmids,
                                const Patience& patience);
std::vector<SourceRecord> read_articles(const std::string& answer);

}
