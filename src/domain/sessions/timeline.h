#pragma once

#include "domain/records/sessions.h"

// Times of a recording. Pauses are part of it: second 0 is when it began, and nothing that was recorded
// moves.
namespace vellamor::sessions
{

// When something comes in a film, or how long that is: "03:05", "1:02:03".
std::string clock_text(std::int64_t time_ns);
// "1,3 s"
std::string length_text(double seconds);

// Where picture and sound end. The click log has no say in it.
std::int64_t media_end_ns(const RecordingSession& session);

// How much was recorded up to that moment: what lies before it without the pauses.
std::int64_t recorded_ns(const std::vector<TimeRange>& pauses, std::int64_t end_ns);

// How much of the recording is there, in one track or another.
std::int64_t held_ns(const RecordingSession& session);

// The stretches of which a track has something. A moment that is missing between two of its files is no gap.
std::vector<TimeRange> recorded_ranges(const Track& track);

bool has_picture(const Track& track);

// Of what a track recorded; 0 where that isn't known.
Frame picture_size(const RecordingSession& session, const std::string& track_id);
// Of the first screen track that recorded something; nothing when there is none.
std::optional<Frame> screen_size(const RecordingSession& session);

// The one that is heard with the recording, transcribed and cut by: the first microphone, else the first
// system sound, else the first picture that has sound. Null when there is no sound.
const Track* audio_track(const RecordingSession& session);

}
