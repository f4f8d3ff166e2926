#include "library/strategy_runs.h"

#include "core/time.h"
#include "library/backoff.h"

namespace vellamor::library
{

StrategyRun run_of(Queries& database, const std::string& strategy_id)
{
    return database
        .query_first<StrategyRun>("SELECT * FROM novelty_strategy_state WHERE strategy_id = ?", strategy_id)
        .value_or(StrategyRun{.strategy_id = strategy_id});
}

bool is_due(const SearchStrategy& strategy, const StrategyRun& run, std::chrono::system_clock::time_point now)
{
    constexpr std::chrono::hours PAUSE{6};
    const auto next = from_rfc3339(run.next_attempt_at.value_or(""));
    if (next && is_to_come(*next, now))
        return false;
    const auto last = from_rfc3339(strategy.last_run_at.value_or(""));
    return strategy.last_outcome != "OK" || !last || has_passed(PAUSE, *last, now);
}

void note_failure(StrategyRun& run, const SearchStrategy& strategy, const RequestFailure& failure,
                  std::chrono::system_clock::time_point now)
{
    using namespace std::chrono_literals;
    run.last_error = failure.message;
    run.next_attempt_at.reset();
    if (failure.outcome == ProviderOutcome::OFFLINE)
        return;
    const bool waits_for_midnight =
        failure.outcome == ProviderOutcome::RATE_LIMITED && strategy.provider == "openalex";
    run.next_attempt_at = to_rfc3339(waits_for_midnight ? std::chrono::floor<std::chrono::days>(now) +
                                                              std::chrono::days(1) + 5min
                                                        : now + next_pause(run.failures));
    ++run.failures;
}

}
