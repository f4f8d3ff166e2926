#pragma once

#include "core/jobs/job_kind.h"
#include "domain/records/guardian.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence
{

struct GuardianCheckArgs {
    std::optional<std::string> watch_id;
};
RECORD(GuardianCheckArgs, watch_id)

struct GuardianCheckSummary {
    std::uint32_t checked = 0;
    std::uint32_t offline = 0;
    std::uint32_t new_alerts = 0;
    std::string checked_at;
    // Those of which only services have spoken that know nothing of retractions.
    std::uint32_t partial = 0;
    // Queries that the service doesn't accept.
    std::uint32_t refused = 0;
    // Numbers that no service knows. They were checked, and nothing is known of them.
    std::uint32_t not_found = 0;
};
RECORD(GuardianCheckSummary, checked, offline, new_alerts, checked_at, DEFAULTED(partial), DEFAULTED(refused),
       DEFAULTED(not_found))

inline constexpr JobKind<GuardianCheckArgs, GuardianCheckSummary> GUARDIAN_CHECK = {"evidence.guardian_check",
                                                                                    JobClass::NETWORK};
// Of the last check that reached its end.
inline const std::string LAST_RUN = "evidence.guardian.last_run";

// Looks up what is watched, beginning with what was looked up longest ago. Warns, and changes nothing that
// the user has written.
GuardianCheckSummary check_watches(Requests& requests, const JobHandle& job, const GuardianCheckArgs& args);

Job queue_check(AppContext& context, const GuardianCheckArgs& args);

}
