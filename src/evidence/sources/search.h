#pragma once

#include "domain/services/bibliography.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence
{

struct SourceSearchArgs {
    std::string query;
    std::optional<std::vector<std::string>> providers;
    std::optional<std::uint32_t> max_results;
};
RECORD(SourceSearchArgs, query, providers, max_results)

struct SourceSearchCandidate {
    SourceRecord record;
    std::optional<std::string> import_identifier;
    std::optional<std::string> saved_source_id;
};
RECORD(SourceSearchCandidate, record, import_identifier, saved_source_id)

struct ProviderIssue {
    std::string provider;
    std::string message;
};
RECORD(ProviderIssue, provider, message)

struct SourceSearchResult {
    std::vector<SourceSearchCandidate> candidates;
    std::vector<ProviderIssue> provider_issues;
};
RECORD(SourceSearchResult, candidates, provider_issues)

// Asks the services at the same time; what they say of one work is one candidate.
SourceSearchResult search_sources(Requests& requests, const SourceSearchArgs& args);

std::vector<SourceRecord> search_service(Requests& requests, SourceProvider service, const WorkSearch& search,
                                         const JobHandle& job = {});

}
