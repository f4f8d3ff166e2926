#include "analysis/component.h"

#include "analysis/clips/methods.h"
#include "analysis/cuts/cut_detection.h"
#include "analysis/cuts/cuts.h"
#include "analysis/prompter/prompter.h"
#include "analysis/speech/engine.h"
#include "analysis/speech/models.h"
#include "analysis/speech/scratch_file.h"
#include "analysis/speech/status.h"
#include "analysis/speech/talk_import.h"
#include "analysis/speech/transcription.h"
#include "analysis/speech/transcripts.h"
#include "core/closing.h"
#include "domain/sessions/session_jobs.h"
#include "domain/sessions/transcripts.h"
#include "domain/vocabulary.h"

namespace vellamor::analysis
{

void register_component(AppContext& context, Router& router)
{
    register_clip_methods(context, router);
    remove_scratch_files(context);
    register_models(context, router);
    register_status(context, router);
    register_prompter(context, router);

    router.add("analysis.vocabulary", [](AppContext& context) { return load_vocabulary(context); });
    router.add("analysis.vocabulary_set", save_vocabulary);

    router.add("analysis.import_talk",
               [closing = stopped_by_closing(context)](AppContext& context, const ImportTalkArgs& args) {
                   return import_talk(context, args, closing);
               });

    context.jobs.add(TRANSCRIBE, transcribe_session);
    router.add("analysis.transcribe_start", [](AppContext& context, const TranscribeArgs& args) {
        return context.jobs.enqueue(TRANSCRIBE,
                                    sessions::job_for(context, args.session_id, "Transcribir: {}"), args);
    });
    router.add("analysis.transcript", [](AppContext& context, const SessionArg& args) {
        return sessions::latest_transcript(context, args.session_id);
    });
    router.add("analysis.transcript_save", save_transcript);

    context.jobs.add(DETECT_CUTS, detect_cuts);
    router.add("analysis.detect_cuts_start", [](AppContext& context, const SessionArg& args) {
        return context.jobs.enqueue(
            DETECT_CUTS, sessions::job_for(context, args.session_id, "Detectar silencios y muletillas: {}"),
            args);
    });
    router.add("analysis.cuts",
               [](AppContext& context, const SessionArg& args) { return cuts_of(context, args.session_id); });
}

}
