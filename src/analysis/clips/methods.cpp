#include "analysis/clips/methods.h"

#include "analysis/clips/ai_clips.h"
#include "analysis/clips/clip_changes.h"
#include "analysis/clips/clip_evaluation.h"
#include "domain/records/analysis.h"
#include "domain/records/arguments.h"
#include "domain/sessions/session_jobs.h"
#include "domain/sessions/transcripts.h"
#include "domain/spanish/spoken/sentences.h"

namespace vellamor::analysis
{

namespace
{

struct SafetyCheckArgs {
    std::string session_id;
    TimeRange range;
    std::vector<TimeRange> removed;
};
RECORD(SafetyCheckArgs, session_id, range, DEFAULTED(removed))

ClipEvaluation check_safety(AppContext& context, const SafetyCheckArgs& args)
{
    if (const auto transcript = sessions::latest_transcript(context, args.session_id))
        return judge_clip(transcript->segments, args.range, args.removed).evaluation;
    return {.editorial_safety = {.passed = true, .issues = {}},
            .reasons = {"Sin transcripción no se puede comprobar el sentido del corte: revísalo tú."},
            .source_text = {},
            .transcript_segment_ids = {}};
}

// As clips begin and end with them. The transcript's own may go on for a minute where it has no full stops.
std::vector<TranscriptSegment> list_sentences(AppContext& context, const SessionArg& args)
{
    const auto transcript = sessions::latest_transcript(context, args.session_id);
    if (!transcript)
        return {};
    auto sentences = spoken::heard_sentences(transcript->segments);
    // The page needs none, and of hours they are many.
    for (TranscriptSegment& sentence : sentences)
        sentence.words.clear();
    return sentences;
}

}

void register_clip_methods(AppContext& context, Router& router)
{
    context.jobs.add(PROPOSE_CLIPS, [](AppContext& context, const JobHandle&, const SessionArg& args) {
        return propose_clips_again(context, args.session_id);
    });
    router.add("analysis.safety_check", check_safety);
    router.add("analysis.sentences", list_sentences);
    router.add("analysis.propose_clips_start", [](AppContext& context, const SessionArg& args) {
        return context.jobs.enqueue(PROPOSE_CLIPS,
                                    sessions::job_for(context, args.session_id, "Proponer clips: {}"), args);
    });
    router.add("analysis.candidates", list_clips);
    router.add("analysis.candidate_add", add_clip);
    router.add("analysis.candidate_update", update_clip);
    router.add("analysis.candidates_merge", merge_clips);
    router.add("analysis.clips_ai_prepare", prepare_ai_clips);
    const auto ai_clips = std::make_shared<AiClips>();
    router.add("analysis.clips_ai_run", [ai_clips](AppContext& context, const TokenArg& args) {
        return ai_clips->run(context, args);
    });
    router.add("analysis.clips_ai_store", [ai_clips](AppContext& context, const IdArg& args) {
        return ai_clips->store_kept(context, args);
    });
}

}
