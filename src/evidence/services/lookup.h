#pragma once

#include "domain/identifiers.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence
{

// By what a work can be asked for.
struct WorkIdentifiers {
    std::optional<std::string> doi;
    std::optional<std::string> pmid;
    std::optional<std::string> pmcid;
    std::optional<std::string> openalex_id;

    bool empty() const { return !doi && !pmid && !pmcid && !openalex_id; }

    // Those that the others don't have.
    WorkIdentifiers without(const WorkIdentifiers& others) const;
};

WorkIdentifiers identifiers_of(const identifiers::SourceIdentifier& identifier);
WorkIdentifiers identifiers_of(const SourceRecord& source);

struct Lookup {
    // What the services say of it, put together: nothing while none knows it.
    std::optional<SourceRecord> work;
    // The same of each service.
    std::vector<SourceRecord> told;
    // Of those that couldn't be asked, the first. Without one, every service that can know the work has
    // answered.
    std::optional<AppError> failure;
    // PubMed and Crossref tell of retractions. Without either, nobody knows whether there is one.
    bool is_without_notices = false;

    bool is_unknown() const { return !work && !failure; }
};

// Asks the services at the same time, and those once more that can be asked by what the others have told.
Lookup find_work(Requests& requests, const WorkIdentifiers& known, const JobHandle& job = {});

}
