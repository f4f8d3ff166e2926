#pragma once

#include "core/context.h"
#include "domain/records/analysis.h"
#include "domain/records/sessions.h"

#include <mutex>
#include <stop_token>

namespace vellamor::analysis
{

// The track that is listened to.
const Track& spoken_track(const RecordingSession& session);

// The sound of a recording, prepared for whoever listens to it. Its times are those of the recording.
std::filesystem::path sound_of(AppContext& context, const RecordingSession& session, const Track& track,
                               const JobHandle& job);

// Sound leaves for the cloud only as long as the user wants that.
class CloudPermission
{
public:
    // Stopped as soon as it is withdrawn.
    std::stop_token current();
    void withdraw();

private:
    std::mutex mutex;
    std::stop_source source;
};

// Goes on with what is chosen now when the permission is withdrawn, unless `args` name where to transcribe.
TranscriptionReport transcribe_session(AppContext& context, const JobHandle& job, const TranscribeArgs& args,
                                       CloudPermission& permission);

}
