#pragma once

#include "core/learning/lesson.h"
#include "domain/records/frame.h"
#include "domain/records/transcripts.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

// Talks as clinicians give them, to learn from and to judge the rules by that find clips and guard cuts.
// Their marks:
//
//     { }         the clip: of a whole talk, the passage that an editor would take
//     [ ]         what is cut out
//     /           here one thought ends and another begins; ">": it may end here, but what follows needs it
//     ~  _  __    the speaker takes breath, pauses, pauses for long. After a full stop he pauses anyway.
namespace vellamor::analysis
{

struct MarkedTalk {
    TimecodedTranscript transcript;
    TimeRange clip;
    std::vector<TimeRange> cuts;
    // Where a clip may begin and end.
    std::vector<std::int64_t> starts;
    std::vector<std::int64_t> ends;
};

MarkedTalk read_marked_talk(std::string_view text);

// A clip or a cut, and whether listeners would believe something that the speaker didn't say.
struct MarkedPassage {
    std::string line;
    MarkedTalk talk;
    bool misleads = false;
    // The same number for all that the same people wrote.
    std::size_t writers = 0;

    // What is shown, from which the cuts are taken.
    TimeRange range() const;
};

// A passage a line: "!" if it misleads, "=" if not. An empty line stands between those of different writers.
std::vector<MarkedPassage>
read_marked_passages(const std::filesystem::path& file = "src/analysis/clips/passages.txt");

// Whole ones, parted by a line of "%%".
std::vector<MarkedTalk> read_marked_talks(const std::filesystem::path& file = "src/analysis/clips/talks.txt");

// For spoken::odds_of_misleading. From the talks it learns how people go on when a clip has said all.
learning::Lesson lesson_of(const std::vector<MarkedPassage>& passages,
                           const std::vector<MarkedTalk>& talks = read_marked_talks());

}
