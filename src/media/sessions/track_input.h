#pragma once

#include "core/context.h"
#include "domain/records/sessions.h"

namespace vellamor::media
{

// A track is many files. This reads a stretch of it as one input of ffmpeg, whose second 0 is the beginning
// of the stretch: what was recorded later comes later, and gaps stay gaps. Writes a list into the folder in
// which ffmpeg has to run, unless the track was imported, as one file. The session is one that holds readable
// segments only: ffmpeg ends at the first file that it can't open.
std::vector<std::string> track_input_args(const AppContext& context, const RecordingSession& session,
                                          const Track& track, TimeRange stretch,
                                          const std::filesystem::path& folder, const std::string& list_name);

// From the beginning of the first segment to the end of the last.
TimeRange recorded_range(const Track& track);

// A time as ffmpeg's options take it: "12.345678".
std::string seconds_of(std::int64_t nanoseconds);

}
