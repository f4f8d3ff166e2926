#pragma once

#include "analysis/speech/words.h"
#include "core/text.h"
#include "domain/records/frame.h"

#include <algorithm>
#include <fstream>
#include <sstream>

// Talks as clinicians give them, to judge the rules by that find clips and guard cuts. Their marks:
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

inline MarkedTalk read_marked_talk(std::string_view text)
{
    constexpr std::int64_t MS = 1'000'000;
    MarkedTalk talk;
    std::vector<Word> words;
    std::int64_t now = 0;
    std::int64_t pause = 0;
    // Nobody's pauses are all alike.
    std::uint32_t chance = 7;
    const auto about = [&](std::int64_t length) {
        chance = chance * 1664525 + 1013904223;
        return length * (70 + (chance >> 16) % 80) / 100;
    };
    bool begins_thought = true;
    bool begins_clip = false;
    bool begins_cut = false;
    for (std::string_view token : text::split_white_space(text)) {
        if (token == "~" || token == "_" || token == "__") {
            pause = about(token == "~" ? 250 * MS : token == "_" ? 650 * MS : 1200 * MS);
            continue;
        }
        if (token == "/" || token == ">") {
            talk.ends.push_back(now);
            begins_thought = token == "/";
            pause = std::max(pause, about(550 * MS));
            continue;
        }
        std::string word;
        bool ends_clip = false;
        bool ends_cut = false;
        for (const char character : token) {
            begins_clip |= character == '{';
            begins_cut |= character == '[';
            ends_clip |= character == '}';
            ends_cut |= character == ']';
            if (std::string_view("{}[]").find(character) == std::string_view::npos)
                word += character;
        }
        now += pause;
        const std::int64_t start = now;
        now += (80 + 60 * static_cast<std::int64_t>(text::length(word))) * MS;
        if (std::exchange(begins_thought, false))
            talk.starts.push_back(start);
        if (std::exchange(begins_clip, false))
            talk.clip.start_ns = start;
        if (std::exchange(begins_cut, false))
            talk.cuts.push_back({start, start});
        if (ends_clip)
            talk.clip.end_ns = now;
        if (ends_cut)
            talk.cuts.back().end_ns = now;
        const char last = word.back();
        pause = last == '.' || last == '?' || last == '!' ? about(550 * MS)
                : last == ','                             ? about(200 * MS)
                                                          : 0;
        words.push_back({.text = std::move(word), .start_ns = start, .end_ns = now, .confidence = {}});
    }
    talk.ends.push_back(now);
    talk.transcript.segments = to_segments(std::move(words));
    return talk;
}

inline std::string read_marked_file(const char* file)
{
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
}

inline std::vector<std::string> split_marked(const std::string& texts, std::string_view separator)
{
    std::vector<std::string> found;
    for (std::size_t start = 0; start < texts.size();) {
        const std::size_t end = std::min(texts.find(separator, start), texts.size());
        found.push_back(texts.substr(start, end - start));
        start = end + separator.size();
    }
    return found;
}

}
