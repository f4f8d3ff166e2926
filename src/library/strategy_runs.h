#pragma once

#include "core/store/database.h"
#include "domain/records/focus_areas.h"
#include "domain/services/bibliography.h"
#include "library/request_failure.h"

namespace vellamor::library
{

// How the searches of a strategy went, and when it is asked again.
struct StrategyRun {
    std::string strategy_id;
    std::uint32_t failures = 0;
    std::optional<std::string> next_attempt_at;
    std::optional<std::string> last_error;
    std::optional<std::string> last_success_at;
    std::optional<std::uint32_t> last_total;
    std::optional<std::string> last_sent;
    std::optional<std::string> last_translation;
    std::vector<std::string> warnings;
    // Of a long list, which the next search asks for beside the first.
    std::uint32_t next_page = 1;
};
RECORD(StrategyRun, strategy_id, failures, next_attempt_at, last_error, last_success_at, last_total,
       last_sent, last_translation, warnings, next_page)

StrategyRun run_of(Queries& database, const std::string& strategy_id);

// After a success six hours pass; after a failure, the longer the more there were.
bool is_due(const SearchStrategy& strategy, const StrategyRun& run,
            std::chrono::system_clock::time_point now);

// Who couldn't be reached at all has not failed. OpenAlex gives out anew what can be asked of it each
// midnight.
void note_failure(StrategyRun& run, const SearchStrategy& strategy, const RequestFailure& failure,
                  std::chrono::system_clock::time_point now);

}
