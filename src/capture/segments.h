#pragma once

#include "domain/records/sessions.h"

#include <functional>
#include <map>
#include <set>

// The segment files of a recorded session, whoever comes to find them: the recorder after each run, or the
// recovery after a crash.
namespace vellamor::capture
{

// When the runs of a session began, and each track within them.
struct RunStarts {
    std::map<std::uint32_t, std::int64_t> runs;
    std::map<std::pair<std::uint32_t, std::string>, std::int64_t> tracks;

    std::int64_t of(std::uint32_t run, const std::string& track_id) const;
};

// Keeps them in the order in which they were recorded.
void insert_segment(Track& track, Segment segment);

// The number with which the next run of a track begins.
std::uint32_t next_segment_index(const RecordingSession& session, const Track& track);

struct TakenUp {
    std::vector<Segment> segments;
    std::vector<std::string> unreadable;
    // Those that may well be readable but could not be read or sealed now.
    std::vector<std::string> missing;
};

// Takes those files of a track into the session that are in none of its records: a crash leaves some.
TakenUp take_up_segments(const RecordingSession& session, Track& track, const RunStarts& starts,
                         const std::function<bool(const std::string& file)>& is_wanted);

// What the files say about themselves: codec, size, rate.
void refresh_media_facts(RecordingSession& session);

}
