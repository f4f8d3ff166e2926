#pragma once

#include "core/context.h"
#include "core/records/platform.h"
#include "domain/records/analysis.h"

namespace vellamor::analysis
{

// Where recordings are transcribed unless something else is asked for: in the cloud until the user chooses.
TranscriptionMode transcription_mode(Queries& database);

void set_transcription_mode(Database& database, TranscriptionMode mode);

struct TranscriptionModeStatus {
    TranscriptionMode mode{};
    Capability cloud;
    Capability local;
    bool local_ready = false;
    std::string cloud_host;
};
RECORD(TranscriptionModeStatus, mode, cloud, local, local_ready, cloud_host)

struct AnalysisStatus {
    Capability asr;
    Capability asr_cloud;
    TranscriptionMode transcription_mode{};
    Capability prompter;
    Capability vad;
    Capability diarization;
    std::optional<std::string> default_model_id;
    bool worker_present = false;
    bool remote_ai_for_clips = false;
};
RECORD(AnalysisStatus, asr, asr_cloud, transcription_mode, prompter, vad, diarization, default_model_id,
       worker_present, remote_ai_for_clips)

TranscriptionModeStatus transcription_mode_status(AppContext& context);
AnalysisStatus analysis_status(AppContext& context);
// Among everything that the program can do.
std::vector<Capability> speech_capabilities(AppContext& context);

}
