#include "analysis/clips/marked_talks.h"

#include "analysis/speech/words.h"
#include "core/files.h"
#include "core/text.h"
#include "domain/spanish/spoken/left_out.h"

#include <algorithm>

namespace vellamor::analysis
{

MarkedTalk read_marked_talk(std::string_view text)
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

TimeRange MarkedPassage::range() const
{
    const auto& segments = talk.transcript.segments;
    return talk.cuts.empty() ? talk.clip : TimeRange{segments.front().start_ns, segments.back().end_ns};
}

std::vector<MarkedPassage> read_marked_passages(const std::filesystem::path& path)
{
    std::vector<MarkedPassage> passages;
    std::size_t writers = 0;
    const std::string file = read_file(path);
    for (const std::string_view line : text::split(text::trim(file), '\n'))
        if (line.empty())
            ++writers;
        else
            passages.push_back(
                {std::string(line), read_marked_talk(line.substr(2)), line.front() == '!', writers});
    return passages;
}

std::vector<MarkedTalk> read_marked_talks(const std::filesystem::path& path)
{
    std::vector<MarkedTalk> talks;
    const std::string file = read_file(path);
    for (const std::string_view text : text::split(file, '%'))
        if (!text::trim(text).empty())
            talks.push_back(read_marked_talk(text));
    return talks;
}

learning::Lesson lesson_of(const std::vector<MarkedPassage>& passages, const std::vector<MarkedTalk>& talks)
{
    // Each passage has hundreds of clues, of which the weakest only make a large file.
    learning::Lesson lesson({.least = 0.1f});
    const auto add = [&](const std::vector<spoken::Omission>& omissions, bool misleads) {
        for (const spoken::Omission& omission : omissions) {
            lesson.begin_example(static_cast<char>(omission.kind), misleads);
            spoken::for_each_clue(omission, [&](char question, const learning::Clue& clue) {
                lesson.ask_too(question);
                lesson.add(clue);
            });
        }
    };
    for (const MarkedPassage& passage : passages)
        add(spoken::find_omissions(passage.talk.transcript.segments, passage.range(), passage.talk.cuts),
            passage.misleads);
    constexpr std::int64_t SHORTEST = 12'000'000'000;
    for (const MarkedTalk& talk : talks)
        for (const std::int64_t start : talk.starts)
            if (const auto end = std::ranges::upper_bound(talk.ends, start + SHORTEST);
                end != talk.ends.end())
                add(spoken::find_omissions(talk.transcript.segments, {start, *end}), false);
    return lesson;
}

}
