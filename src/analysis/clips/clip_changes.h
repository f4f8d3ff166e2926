#pragma once

#include "core/context.h"
#include "domain/records/analysis.h"
#include "domain/records/arguments.h"
#include "domain/records/clips.h"

// What becomes of the clips that were proposed for a recording.
namespace vellamor::analysis
{

struct CandidateAddArgs {
    std::string session_id;
    TimeRange range;
    std::optional<std::string> title;
};
RECORD(CandidateAddArgs, session_id, range, title)

struct CandidateUpdateArgs {
    std::string id;
    std::optional<CandidateStatus> status;
    std::optional<TimeRange> range;
    std::optional<std::string> title;
    std::optional<std::int64_t> handle_before_ns;
    std::optional<std::int64_t> handle_after_ns;
};
RECORD(CandidateUpdateArgs, id, status, range, title, handle_before_ns, handle_after_ns)

struct CandidatesMergeArgs {
    std::vector<std::string> ids;
};
RECORD(CandidatesMergeArgs, ids)

// In the order of time.
std::vector<ClipCandidate> list_clips(AppContext& context, const SessionArg& args);
ClipCandidate add_clip(AppContext& context, const CandidateAddArgs& args);
ClipCandidate update_clip(AppContext& context, const CandidateUpdateArgs& args);
ClipCandidate merge_clips(AppContext& context, const CandidatesMergeArgs& args);

// Replaces the proposals that nobody has touched.
ClipReport propose_clips_again(AppContext& context, const std::string& session_id);

}
