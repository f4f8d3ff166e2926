#include "analysis/speech/methods.h"

#include "analysis/speech/models.h"
#include "analysis/speech/scratch_file.h"
#include "analysis/speech/status.h"
#include "analysis/speech/talk_import.h"
#include "analysis/speech/transcription.h"
#include "analysis/speech/transcripts.h"
#include "core/platform.h"
#include "domain/records/arguments.h"
#include "domain/sessions/session_jobs.h"
#include "domain/sessions/transcripts.h"
#include "domain/vocabulary.h"

namespace vellamor::analysis
{

namespace
{

struct TranscriptionModeSetArgs {
    TranscriptionMode mode{};
};
RECORD(TranscriptionModeSetArgs, mode)

}

void register_speech_methods(AppContext& context, Router& router)
{
    remove_scratch_files(context);
    platform::register_capabilities(context, [&context] { return speech_capabilities(context); });

    router.add("analysis.status", analysis_status);
    router.add("analysis.transcription_mode", transcription_mode_status);
    const auto permission = std::make_shared<CloudPermission>();
    router.add("analysis.transcription_mode_set",
               [permission](AppContext& context, const TranscriptionModeSetArgs& args) {
                   set_transcription_mode(context, args.mode);
                   if (args.mode == TranscriptionMode::LOCAL)
                       permission->withdraw();
                   return transcription_mode_status(context);
               });

    context.jobs.add(DOWNLOAD_MODEL, download_model);
    router.add("analysis.models", list_models);
    router.add("analysis.model_download", start_model_download);
    router.add("analysis.model_delete", remove_model);
    router.add("analysis.model_verify", is_model_intact);
    router.add("analysis.model_set_default", set_default_model);

    router.add("analysis.vocabulary", [](AppContext& context) { return load_vocabulary(context); });
    router.add("analysis.vocabulary_set", save_vocabulary);

    router.add("analysis.import_talk", [](AppContext& context, const ImportTalkArgs& args) {
        return import_talk(context, args, context.closing);
    });
    context.jobs.add(TRANSCRIBE,
                     [permission](AppContext& context, const JobHandle& job, const TranscribeArgs& args) {
                         return transcribe_session(context, job, args, *permission);
                     });
    router.add("analysis.transcribe_start", [](AppContext& context, const TranscribeArgs& args) {
        return context.jobs.enqueue(TRANSCRIBE,
                                    sessions::job_for(context, args.session_id, "Transcribir: {}"), args);
    });
    router.add("analysis.transcript", [](AppContext& context, const SessionArg& args) {
        return sessions::latest_transcript(context, args.session_id);
    });
    router.add("analysis.transcript_save", save_transcript);
    router.add("analysis.sentences_correct", correct_sentences);
    router.add("analysis.corrections_forget", forget_corrections);
    router.add("analysis.transcript_restore", restore_transcript);
    context.with_stored_data([&context] { recall_what_was_heard(context); });
}

}
