#pragma once

#include "core/jobs/job_handle.h"
#include "core/store/database.h"
#include "domain/records/focus_areas.h"
#include "domain/records/sources.h"

namespace vellamor
{

// The service with that name: "pubmed", "crossref" or "openalex". Only these can be searched.
std::optional<SourceProvider> searched_service(std::string_view name);

struct WorkSearch {
    std::string query;
    // Only what was published in that year or later.
    std::optional<std::int32_t> from_year = {};
    std::uint32_t max_results = 10;
    // For a query that is asked again and again. Only PubMed reads queries exactly enough for that; the
    // others always bring the best first.
    bool wants_newest = false;
};

struct StrategyAnswer {
    // All that the query finds.
    std::uint32_t total = 0;
    // PubMed says how it has read the query, and what it has left out.
    std::optional<std::string> translation;
    std::vector<std::string> warnings;
    // Those of the page that was asked for.
    std::vector<SourceRecord> works;
};

struct HeadingsAnswer {
    std::uint32_t total = 0;
    std::vector<MeshDescriptor> descriptors;
    // Phrases of the term that the thesaurus doesn't know.
    std::vector<std::string> not_found;
    std::optional<std::string> translation;
};

// What the official services know of the literature, and the user's library of it. The evidence component
// offers it. A job waits for a service as long as usual; without one somebody waits for the answer, and what
// takes more than 20 seconds has failed.
class Bibliography
{
public:
    virtual ~Bibliography() = default;

    // The best first.
    virtual std::vector<SourceRecord> search(SourceProvider service, const WorkSearch& search,
                                             const JobHandle& job = {}) = 0;

    // Runs the query of a search strategy (domain/strategies.h) at PubMed or OpenAlex, and brings as many of
    // the works, the newest first; with none, only the total is asked for. Of a long list, the page with that
    // number.
    virtual StrategyAnswer ask(SourceProvider service, const std::string& query, std::uint32_t max_results,
                               std::uint32_t page = 0, const JobHandle& job = {}) = 0;

    // Descriptors of the MeSH thesaurus.
    virtual HeadingsAnswer headings(const std::string& term, std::uint32_t max_results,
                                    const JobHandle& job = {}) = 0;

    // Stores a work that was found, or completes the source that the library has of it. Returns that source.
    virtual SourceRecord keep(Transaction& transaction, SourceRecord found) = 0;
};

}
