#include "evidence/bibliography.h"

#include "core/text.h"
#include "domain/strategies.h"
#include "evidence/services/mesh.h"
#include "evidence/services/openalex.h"
#include "evidence/services/pubmed.h"
#include "evidence/sources/library.h"
#include "evidence/sources/search.h"

namespace vellamor::evidence
{

std::vector<SourceRecord> OfficialServices::search(SourceProvider service, const WorkSearch& search,
                                                   const JobHandle& job)
{
    return search_service(*requests, service, search, job);
}

StrategyAnswer OfficialServices::ask(SourceProvider service, const std::string& query,
                                     std::uint32_t max_results, std::uint32_t page, const JobHandle& job)
{
    constexpr std::uint32_t MOST_RESULTS = 100;
    const Patience patience = requests->patience(job);
    if (service == SourceProvider::OPENALEX)
        return openalex::ask(*requests, query, max_results, page, patience);
    strategies::validate_query(query);
    const std::uint32_t page_size = std::min(max_results, MOST_RESULTS);
    pubmed::Found found =
        pubmed::search(*requests, text::trim(query), "", page_size, patience, page * page_size);
    return {.total = found.total,
            .translation = std::move(found.translation),
            .warnings = std::move(found.warnings),
            .works = pubmed::fetch(*requests, found.ids, patience)};
}

HeadingsAnswer OfficialServices::headings(const std::string& term, std::uint32_t max_results,
                                          const JobHandle& job)
{
    return mesh::search(*requests, term, max_results, requests->patience(job));
}

SourceRecord OfficialServices::keep(Transaction& transaction, SourceRecord found)
{
    return evidence::keep(requests->context, transaction, found);
}

}
