#include "media/edls/side_texts.h"

#include "core/text.h"
#include "domain/timeline/reading.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::media
{

namespace
{

struct Subtitle {
    TimeRange time;
    std::string text;
};

// A blank line would end a subtitle.
std::string without_blank_lines(std::string_view text)
{
    std::vector<std::string_view> lines;
    for (std::string_view line : text::split(text, '\n')) {
        if (line.ends_with('\r'))
            line.remove_suffix(1);
        if (!text::trim(line).empty())
            lines.push_back(line);
    }
    return std::string(text::trim(text::join(lines, "\n")));
}

std::vector<Subtitle> subtitles_of(const EditDecisionList& edl)
{
    std::vector<Subtitle> subtitles;
    for (const auto& [track, item, subtitle] : timeline::items<SubtitleItem>(edl, timeline::Hidden::INCLUDED))
        if (track.kind == EdlTrackKind::SUBTITLES)
            if (std::string text = without_blank_lines(subtitle.text); !text.empty())
                subtitles.push_back({item.timeline, std::move(text)});
    std::ranges::stable_sort(subtitles, {}, [](const Subtitle& subtitle) { return subtitle.time.start_ns; });
    return subtitles;
}

std::string time_line(const TimeRange& range, char separator)
{
    const auto time = [&](std::int64_t ns) {
        const std::int64_t milliseconds = (std::max<std::int64_t>(ns, 0) + 500'000) / 1'000'000;
        return fmt::format("{:02}:{:02}:{:02}{}{:03}", milliseconds / 3'600'000, milliseconds / 60'000 % 60,
                           milliseconds / 1000 % 60, separator, milliseconds % 1000);
    };
    return fmt::format("{} --> {}\n", time(range.start_ns), time(range.end_ns));
}

std::string escape_markup(std::string_view text)
{
    std::string escaped;
    for (const char character : text)
        if (character == '&')
            escaped += "&amp;";
        else if (character == '<')
            escaped += "&lt;";
        else if (character == '>')
            escaped += "&gt;";
        else
            escaped += character;
    return escaped;
}

}

std::vector<BurnedText> burned_texts(const EditDecisionList& edl, bool burn_subtitles)
{
    std::vector<BurnedText> texts;
    for (const EdlTrack& track : edl.tracks) {
        if (track.hidden)
            continue;
        for (const EdlItem& item : track.items) {
            if (!item.enabled)
                continue;
            const auto* title = std::get_if<TitleItem>(&item.kind);
            if (title && title->style != "CHAPTER")
                texts.push_back(
                    {item.timeline, title->subtitle ? title->text + "\n" + *title->subtitle : title->text});
            if (const auto* citation = std::get_if<CitationItem>(&item.kind))
                texts.push_back({item.timeline, citation->label});
            const auto* subtitle = std::get_if<SubtitleItem>(&item.kind);
            if (subtitle && burn_subtitles && track.kind == EdlTrackKind::SUBTITLES)
                texts.push_back({item.timeline, subtitle->text});
        }
    }
    return texts;
}

std::string spoken_text(const EditDecisionList& edl)
{
    std::string spoken;
    for (const Subtitle& subtitle : subtitles_of(edl))
        spoken += (spoken.empty() ? "" : " ") + subtitle.text;
    std::ranges::replace(spoken, '\n', ' ');
    return spoken;
}

std::vector<Chapter> chapters(const EditDecisionList& edl)
{
    std::vector<Chapter> found;
    for (const auto& title : timeline::items<TitleItem>(edl, timeline::Hidden::INCLUDED)) {
        const std::string_view text = text::trim(title.content.text);
        if ((title.content.style == "CHAPTER" || title.content.style == "CHAPTER_LABEL") && !text.empty())
            found.push_back({title.item.timeline.start_ns, std::string(text)});
    }
    std::ranges::sort(found, {},
                      [](const Chapter& chapter) { return std::pair(chapter.start_ns, chapter.title); });
    return found;
}

std::string srt_text(const EditDecisionList& edl)
{
    std::vector<std::string> cues;
    for (const Subtitle& subtitle : subtitles_of(edl))
        cues.push_back(
            fmt::format("{}\n{}{}\n", cues.size() + 1, time_line(subtitle.time, ','), subtitle.text));
    return fmt::format("{}", fmt::join(cues, "\n"));
}

std::string vtt_text(const EditDecisionList& edl)
{
    std::vector<std::string> cues;
    for (const Subtitle& subtitle : subtitles_of(edl))
        cues.push_back(time_line(subtitle.time, '.') + escape_markup(subtitle.text) + "\n");
    return fmt::format("WEBVTT\n\n{}", fmt::join(cues, "\n"));
}

}
