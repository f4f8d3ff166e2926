#pragma once

#include "domain/records/frame.h"

// What of a recording is sent, and in which pieces. All times are those of the recording.
namespace vellamor::analysis::cloud
{

using Ranges = std::vector<TimeRange>;

// A stretch of sound that is sent as one.
struct Chunk {
    // What is heard, silences included: a little more than the chunk's own, so that no word is cut.
    TimeRange range;
    // Begins where the chunk before has its end.
    TimeRange own;
    // Where somebody speaks at such a place, the chunks on both sides hear what is said around it.
    bool starts_in_speech = false;
    bool ends_in_speech = false;
};

struct GoodSpeech {
    Ranges speech;
    std::uint32_t takes = 0;
};

// Of the takes that were marked as good; all speech when none is found.
GoodSpeech good_takes(const Ranges& speech, const std::vector<std::int64_t>& marked);

// The chunks are cut in pauses where there are any.
std::vector<Chunk> plan_chunks(const Ranges& speech, std::int64_t end_ns, std::int64_t longest_ns);

// What is left of a chunk without the silences that last at least so long. With 0 all of them stay.
Ranges spans_to_send(const Chunk& chunk, const Ranges& speech, std::int64_t shortest_silence_ns);

// Nothing when the chunk is too short for it.
std::vector<Chunk> halves_of(const Chunk& chunk, const Ranges& speech);

}
