#pragma once

#include "core/context.h"
#include "core/jobs/job_kind.h"
#include "core/records/jobs.h"

namespace vellamor::library
{

struct IdeasRefreshArgs {
    std::optional<std::string> line_id;
    std::optional<std::string> today;
    // Asks also where the last searches have failed.
    bool force = false;
};
RECORD(IdeasRefreshArgs, line_id, today, DEFAULTED(force))

struct IdeasRefreshResult {
    std::uint32_t created = 0;
    std::uint32_t duplicates_skipped = 0;
    std::uint32_t feeds_ok = 0;
    std::uint32_t feeds_failed = 0;
    std::uint32_t feeds_skipped = 0;
    // Nobody could be asked.
    bool offline = false;
    std::vector<std::string> messages;
};
RECORD(IdeasRefreshResult, created, duplicates_skipped, feeds_ok, feeds_failed, feeds_skipped, offline,
       messages)

struct FeedState {
    std::string key;
    std::optional<std::string> line_id;
    std::string kind;
    std::string target;
    std::optional<std::string> last_checked_at;
    std::optional<std::string> last_success_at;
    std::uint32_t failures = 0;
    std::optional<std::string> next_attempt_at;
    std::optional<std::string> last_error;
    std::uint32_t last_count = 0;
};
RECORD(FeedState, key, line_id, kind, target, last_checked_at, last_success_at, failures, next_attempt_at,
       last_error, last_count)

struct FeedsStatus {
    bool offline_mode = false;
    bool auto_refresh = true;
    std::optional<std::string> last_refresh_at;
    std::vector<std::string> providers;
    std::vector<FeedState> feeds;
    std::string note;
};
RECORD(FeedsStatus, offline_mode, auto_refresh, last_refresh_at, providers, feeds, note)

inline constexpr JobKind<IdeasRefreshArgs, IdeasRefreshResult> REFRESH_IDEAS = {"library.ideas_refresh",
                                                                                JobClass::NETWORK};

// Brings ideas whose origin can be checked: the author's own publications, the health days to come, and what
// the bibliographic services find for the author's lines. Ten runs bring no more than one.
IdeasRefreshResult refresh_ideas(AppContext& context, const JobHandle& job, const IdeasRefreshArgs& args);

Job queue_ideas_refresh(AppContext& context, const IdeasRefreshArgs& args);
FeedsStatus feeds_status(AppContext& context);
// Twice a day, unless the author wants to do so by hand.
void refresh_ideas_if_due(AppContext& context);
// Whether that is done.
FeedsStatus switch_feeds(AppContext& context, const EnabledArg& args);

}
