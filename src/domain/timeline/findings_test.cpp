#include "domain/timeline/findings.h"

#include "core/files.h"
#include "core/json.h"
#include "domain/timeline/edits.h"

#include <gtest/gtest.h>

namespace vellamor::timeline
{

namespace
{

std::int64_t ns(const Json& seconds)
{
    return seconds.to_number<std::int64_t>() * 1'000'000'000;
}

TimeRange read_range(const Json& range)
{
    return {ns(range.at(0)), ns(range.at(1))};
}

NormRect read_rect(const Json& rect)
{
    const auto side = [&](std::size_t place) { return rect.at(place).to_number<double>(); };
    return {side(0), side(1), side(2), side(3)};
}

// [track, start, end, mask's finding], or [track, start, end, recorded track, start in it, crop].
EditDecisionList read_list(const Json& items)
{
    EditDecisionList edl;
    for (const Json& item : items.as_array()) {
        const std::string_view name = item.at(0).as_string();
        const std::size_t end = std::min(name.find(' '), name.size());
        EdlTrack track = new_track(from_value<EdlTrackKind>(Json(name.substr(0, end))), "");
        track.hidden = name.ends_with(" hidden");
        const TimeRange time = {ns(item.at(1)), ns(item.at(2))};
        const std::string text(item.at(3).as_string());
        const std::size_t length = item.as_array().size();
        if (length == 4) {
            track.items = {new_item(time, MaskItem{.privacy_finding_id = text})};
        } else {
            const std::int64_t start = ns(item.at(4));
            track.items = {new_item(
                time, MediaItem{.track_id = text,
                                .source = {start, start + time.end_ns - time.start_ns},
                                .crop = length == 6 ? std::optional(read_rect(item.at(5))) : std::nullopt})};
        }
        track.items[0].enabled = !name.ends_with(" off");
        edl.tracks.push_back(std::move(track));
    }
    return edl;
}

}

TEST(Timeline, ShowsWhatWasFoundInARecording)
{
    const Json cases = parse_json(read_file("src/domain/timeline/finding_cases.json"));
    const Json& seen = cases.at("seen");
    const FrameLocation place = {.range = read_range(seen.at("range")),
                                 .rect = read_rect(seen.at("rect")),
                                 .track_id = std::string(seen.at("track_id").as_string())};
    for (const Json& list : cases.at("lists").as_array()) {
        std::vector<TimeRange> expected;
        for (const Json& use : list.at("uses").as_array())
            expected.push_back(read_range(use));
        EXPECT_EQ(to_json(uses_of(read_list(list.at("items")), place)), to_json(expected))
            << to_json(list.at("name"));
    }
    for (const Json& mask : cases.at("masks").as_array())
        EXPECT_EQ(is_masked(read_list(mask.at("items")), "found", read_range(mask.at("use"))),
                  mask.at("masked").as_bool())
            << to_json(mask);
}

}
