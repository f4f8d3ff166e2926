#pragma once

#include "analysis/cuts/cuts.h"

namespace vellamor::analysis
{

// The cuts and clips of a recording, and what clips are judged by. A change is worked out here, since judging
// takes its time, and is then written whole by change_session_clips.
class SessionClips
{
public:
    SessionClips(AppContext& context, std::string session_id);

    const std::string session_id;
    std::optional<TimecodedTranscript> transcript;
    std::vector<StoredCut> cuts;
    std::vector<ClipCandidate> clips;
    // For what has to be written together with them, such as another transcript.
    std::function<void(Transaction&)> write_too;

    // By the transcript and by the accepted cuts as they stand here. Without a transcript a clip stays as it
    // is.
    void judge(ClipCandidate& clip) const;
    // All that the user still works with, or those of them that overlap one of the ranges. An accepted clip
    // that doesn't pass any more is accepted no longer.
    void judge_again(const std::vector<TimeRange>& changed);
    void judge_all_again();

    ClipCandidate& clip(const std::string& id);

private:
    void judge_again(const std::function<bool(const ClipCandidate&)>& concerns);
};

// Writes what the change leaves other than it was, in one transaction. When somebody else has changed the
// cuts, clips or transcript meanwhile, the change is worked out again from what there is now.
void change_session_clips(AppContext& context, const std::string& session_id,
                          const std::function<void(SessionClips&)>& change);

}
