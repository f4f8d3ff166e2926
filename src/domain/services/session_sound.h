#pragma once

#include "core/jobs/job_handle.h"

#include <filesystem>

namespace vellamor
{

// What speech recognition, cuts and the cloud hear of a recording.
//
//     const auto sound = context.services.find<SessionSound>();
//     const Sound heard = read_wav(sound->wav(session.id, sessions::audio_track(session)->id, job));
class SessionSound
{
public:
    virtual ~SessionSound() = default;

    // The sound of a track, as 16-bit PCM of 16 kHz and one channel. Its second 0 is that of the recording,
    // with silence where nothing was recorded. The file is kept, and made anew when the recording has
    // changed.
    virtual std::filesystem::path wav(const std::string& session_id, const std::string& track_id,
                                      const JobHandle& job) = 0;
};

}
