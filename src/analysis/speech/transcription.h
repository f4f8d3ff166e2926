#pragma once

#include "core/context.h"
#include "domain/records/analysis.h"
#include "domain/records/sessions.h"

namespace vellamor::analysis
{

// The track that is listened to.
const Track& spoken_track(const RecordingSession& session);

// The sound of a recording, prepared for whoever listens to it. Its times are those of the recording.
std::filesystem::path sound_of(AppContext& context, const RecordingSession& session, const Track& track,
                               const JobHandle& job);

TranscriptionReport transcribe_session(AppContext& context, const JobHandle& job, const TranscribeArgs& args);

}
