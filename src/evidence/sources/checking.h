#pragma once

#include "core/jobs/job_kind.h"
#include "domain/identifiers.h"
#include "domain/records/sources.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence
{

struct IdentifierArg {
    std::string identifier;
};
RECORD(IdentifierArg, identifier)

// Brings the work with that identifier into the library.
SourceRecord resolve_source(Requests& requests, const std::string& identifier, const JobHandle& job = {});

// SKIPPED is what nobody can be asked about, OFFLINE what nobody could say anything of, and PARTIAL what only
// those have spoken of who know nothing of retractions.
CHOICE(RevalidationResult, OK, NOT_FOUND, OFFLINE, SKIPPED, PARTIAL)

struct RevalidationOutcome {
    SourceRecord source;
    RevalidationResult outcome{};
    std::vector<SourceNotice> new_notices;
    bool changed = false;
};
RECORD(RevalidationOutcome, source, outcome, new_notices, changed)

RevalidationOutcome revalidate_source(Requests& requests, const std::string& id, const JobHandle& job = {});

struct RevalidationSummary {
    std::uint32_t checked = 0;
    std::uint32_t offline = 0;
    std::uint32_t changed = 0;
    std::uint32_t skipped = 0;
    std::uint32_t partial = 0;
};
RECORD(RevalidationSummary, checked, offline, changed, skipped, partial)

// Tells when it makes no sense to go on asking: of several works in a row, nobody could say anything.
class Silence
{
public:
    void note(bool is_offline) { in_a_row = is_offline ? in_a_row + 1 : 0; }

    bool lasts() const { return in_a_row >= LONGEST; }

private:
    static constexpr int LONGEST = 3;
    int in_a_row = 0;
};

inline constexpr JobKind<NoArgs, RevalidationSummary> REVALIDATE_ALL = {"evidence.revalidate_all",
                                                                        JobClass::NETWORK};

// Those first that were checked longest ago, so that all get their turn if it is always broken off.
RevalidationSummary revalidate_all(Requests& requests, const JobHandle& job);

}
