#pragma once

#include "core/grey_picture.h"
#include "core/jobs/job_handle.h"
#include "domain/records/frame.h"

namespace vellamor
{

// What can be seen in a recording. The media component offers it.
class SessionPictures
{
public:
    virtual ~SessionPictures() = default;

    // Gives the pictures that a track shows every so many milliseconds, of all the recording or of a stretch
    // of it. There is none of moments that were not recorded. Fails unless all others could be decoded; who
    // uses them may take his time.
    virtual void each(const std::string& session_id, const std::string& track_id,
                      const std::optional<TimeRange>& stretch, std::uint32_t every_ms, const JobHandle& job,
                      const std::function<void(std::int64_t at_ns, GreyPicture picture)>& use) = 0;
};

}
