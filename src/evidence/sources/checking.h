#pragma once

#include "core/jobs/job_kind.h"
#include "domain/identifiers.h"
#include "domain/records/sources.h"
#include "evidence/services/lookup.h"

namespace vellamor::evidence
{

// A service has answered for it, whatever it said. What somebody has typed himself may never be checked.
bool was_checked(const SourceRecord& source);
// When the services were asked last, even if one that may know of a retraction was silent.
const std::string& consulted_at(const SourceRecord& source);

struct IdentifierArg {
    std::string identifier;
};
RECORD(IdentifierArg, identifier)

// Brings the work with that identifier into the library.
SourceRecord resolve_source(Requests& requests, const std::string& identifier, const JobHandle& job = {},
                            Silence* silence = nullptr);

// SKIPPED is what nobody can be asked about, OFFLINE what nobody could say anything of, and PARTIAL what
// somebody was silent about who may know of a retraction.
CHOICE(RevalidationResult, OK, NOT_FOUND, OFFLINE, SKIPPED, PARTIAL)

struct RevalidationOutcome {
    SourceRecord source;
    RevalidationResult outcome{};
    std::vector<SourceNotice> new_notices;
    bool changed = false;
    std::vector<SourceProvider> silent;
};
RECORD(RevalidationOutcome, source, outcome, new_notices, changed, silent)

RevalidationOutcome revalidate_source(Requests& requests, const std::string& id, const JobHandle& job = {},
                                      Silence* silence = nullptr);

struct RevalidationSummary {
    std::uint32_t checked = 0;
    std::uint32_t offline = 0;
    std::uint32_t changed = 0;
    std::uint32_t skipped = 0;
    std::uint32_t partial = 0;
    std::vector<SourceProvider> silent;
};
RECORD(RevalidationSummary, checked, offline, changed, skipped, partial, silent)

inline constexpr JobKind<NoArgs, RevalidationSummary> REVALIDATE_ALL = {"evidence.revalidate_all",
                                                                        JobClass::NETWORK};

// Those first that were checked longest ago, so that all get their turn if it is always broken off.
RevalidationSummary revalidate_all(Requests& requests, const JobHandle& job);

}
