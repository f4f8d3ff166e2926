#pragma once

#include "domain/identifiers.h"
#include "evidence/services/requests.h"

#include <map>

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
    // Of PubMed and Crossref, who tell of retractions, those that couldn't be asked. One may know what the
    // other doesn't.
    std::vector<SourceProvider> silent;

    bool is_unknown() const { return !work && !failure; }
};

// Which services have stopped answering while many works are looked up. One that says nothing three times in
// a row is left alone for the next works and then asked again; the others go on.
class Silence
{
public:
    bool is_left_alone(SourceProvider service) const;
    void note(SourceProvider service, bool has_failed);
    // To be called once for each work.
    void next_work();
    // None of them says anything, so it makes no sense to go on.
    bool is_total() const;

private:
    struct Service {
        int failures = 0;
        int works_to_pass = 0;
    };

    static constexpr int LONGEST = 3;
    static constexpr int PAUSE = 10;

    std::map<SourceProvider, Service> services;
};

// Asks the services at the same time, and those once more that can be asked by what the others have told.
Lookup find_work(Requests& requests, const WorkIdentifiers& known, const JobHandle& job = {},
                 Silence* silence = nullptr);

}
