#include "core/files.h"
#include "core/json.h"
#include "core/text.h"
#include "domain/time_ranges.h"
#include "domain/timeline/crossfades.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/framing.h"
#include "domain/timeline/keys.h"
#include "domain/timeline/layout.h"
#include "domain/timeline/reading.h"
#include "domain/timeline/windows.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace vellamor::timeline
{

namespace
{

// What the page's tests read too. Times are in milliseconds.
const Json& cases()
{
    static const Json read = parse_json(read_file("src/domain/timeline/cases.json"));
    return read;
}

std::int64_t ns(const Json& milliseconds)
{
    return milliseconds.to_number<std::int64_t>() * 1'000'000;
}

Keys read_keys(const Json& keys)
{
    Keys read;
    for (const Json& key : keys.as_array()) {
        const auto& members = key.as_array();
        read.push_back({ns(members[0]), members[1].to_number<double>(),
                        members.size() > 2 ? from_value<Easing>(members[2]) : Easing::LINEAR});
    }
    return read;
}

Keys one_key(double value)
{
    return {{0, value, Easing::LINEAR}};
}

// "Hola@0-500 Ana@500-900".
std::vector<Word> read_words(const std::string& heard)
{
    std::vector<Word> read;
    for (const std::string_view word : text::split_white_space(heard)) {
        const std::size_t start = word.find('@') + 1;
        const std::size_t end = word.find('-', start) + 1;
        const auto time = [&](std::string_view digits) {
            return text::to_number<std::int64_t>(digits).value() * 1'000'000;
        };
        read.push_back({std::string(word.substr(0, start - 1)),
                        time(word.substr(start, end - 1 - start)),
                        time(word.substr(end)),
                        {}});
    }
    return read;
}

EditDecisionList read_list(const Json& tracks)
{
    EditDecisionList edl;
    for (const auto& [name, items] : tracks.as_object()) {
        const auto kind = std::string_view(name).substr(0, name.find(' '));
        EdlTrack track = new_track(from_value<EdlTrackKind>(Json(kind)), "");
        track.locked = kind.size() < name.size();
        for (const Json& item : items.as_array()) {
            const TimeRange timeline = {ns(item.at(1)), ns(item.at(2))};
            if (item.at(0) == "MEDIA") {
                const std::int64_t source = ns(item.at(3));
                track.items.push_back(
                    new_item(timeline, MediaItem{.source = {source, source + ranges::length(timeline)}}));
            } else if (item.at(0) == "MASK") {
                track.items.push_back(
                    new_item(timeline, MaskItem{.x = read_keys(item.at(3)),
                                                .y = one_key(0),
                                                .w = one_key(0.1),
                                                .h = one_key(0.1),
                                                .needs_manual_review = item.as_array().size() > 4}));
            } else if (item.at(0) == "SUBTITLE") {
                const auto& members = item.as_array();
                SubtitleItem subtitle = {.text = from_value<std::string>(members[3])};
                if (members.size() == 5)
                    subtitle.heard = read_words(from_value<std::string>(members[4]));
                if (members.size() == 6)
                    subtitle.needs_manual_review = true;
                track.items.push_back(new_item(timeline, std::move(subtitle)));
            } else {
                track.items.push_back(new_item(timeline, TitleItem{}));
            }
        }
        edl.tracks.push_back(std::move(track));
    }
    edl.duration_ns = duration_ns(edl);
    return edl;
}

void expect_list(const EditDecisionList& list, const EditDecisionList& expected)
{
    ASSERT_EQ(list.tracks.size(), expected.tracks.size());
    for (std::size_t index = 0; index < list.tracks.size(); ++index) {
        const auto& items = list.tracks[index].items;
        ASSERT_EQ(items.size(), expected.tracks[index].items.size()) << to_json(list.tracks[index]);
        for (std::size_t place = 0; place < items.size(); ++place) {
            const EdlItem& item = items[place];
            const EdlItem& wanted = expected.tracks[index].items[place];
            EXPECT_EQ(to_json(item.timeline), to_json(wanted.timeline));
            if (const auto* media = std::get_if<MediaItem>(&item.kind)) {
                EXPECT_EQ(to_json(media->source), to_json(std::get<MediaItem>(wanted.kind).source));
            }
            if (const auto* subtitle = std::get_if<SubtitleItem>(&item.kind)) {
                const auto& wanted_subtitle = std::get<SubtitleItem>(wanted.kind);
                EXPECT_EQ(subtitle->text, wanted_subtitle.text);
                EXPECT_EQ(subtitle->needs_manual_review, wanted_subtitle.needs_manual_review);
            }
            if (const auto* mask = std::get_if<MaskItem>(&item.kind)) {
                const auto& wanted_mask = std::get<MaskItem>(wanted.kind);
                EXPECT_EQ(mask->needs_manual_review, wanted_mask.needs_manual_review);
                for (const Keyframe& value : wanted_mask.x)
                    EXPECT_NEAR(value_at(mask->x, value.at_ns, -1), value.value, 2e-4) << value.at_ns;
            }
        }
    }
}

std::optional<NormRect> read_rect(const Json& parent, std::string_view name)
{
    const auto found = parent.as_object().find(name);
    if (found == parent.as_object().end())
        return {};
    const auto number = [&](std::size_t place) { return found->value().at(place).to_number<double>(); };
    return NormRect{number(0), number(1), number(2), number(3)};
}

void expect_rect(const NormRect& rect, const NormRect& expected, const Json& name)
{
    for (const auto side : {&NormRect::x, &NormRect::y, &NormRect::w, &NormRect::h})
        EXPECT_NEAR(rect.*side, expected.*side, 1e-9) << to_json(name);
}

TEST(Timeline, ARectangleIsCarriedThroughThePicture)
{
    for (const Json& framed : cases().at("framings").as_array()) {
        const auto size = [&](std::string_view name) -> Frame {
            const Json& sides = framed.at(name);
            return {sides.at(0).to_number<std::uint32_t>(), sides.at(1).to_number<std::uint32_t>()};
        };
        const MediaItem media = {.crop = read_rect(framed, "crop"),
                                 .placement = read_rect(framed, "placement")};
        const Framing found = framing(media, size("source"), size("frame"));
        expect_rect(found.part, read_rect(framed, "part").value(), framed.at("name"));
        for (const Json& rect : framed.at("rects").as_array()) {
            const NormRect in_frame = read_rect(rect, "frame").value();
            const NormRect in_picture = read_rect(rect, "picture").value();
            expect_rect(to_picture(found, in_frame), in_picture, framed.at("name"));
            expect_rect(to_frame(found, in_picture), in_frame, framed.at("name"));
        }
    }
}

// Each is what the others become in its frame.
TEST(Timeline, PicturesAreLaidOutForEachFormat)
{
    const auto& layouts = cases().at("layouts").as_array();
    const auto layout_of = [](const Json& wanted) {
        const Json& frame = wanted.at("frame");
        return layout({frame.at(0).to_number<std::uint32_t>(), frame.at(1).to_number<std::uint32_t>()},
                      Frame{1920, 1080});
    };
    const auto media_of = [](const Json& look) {
        return look.is_null() ? MediaItem()
                              : MediaItem{.placement = read_rect(look, "placement"),
                                          .shape = from_value<MediaShape>(look.at("shape"))};
    };
    for (const Json& from : layouts)
        for (const Json& to : layouts)
            for (const auto& [name, track] :
                 {std::pair("screen", EdlTrackKind::SCREEN), std::pair("camera", EdlTrackKind::WEBCAM),
                  std::pair("whole", EdlTrackKind::VIDEO)}) {
                const MediaItem expected = media_of(to.at(name));
                const MediaItem found = laid_out_anew(media_of(from.at(name)), track, {1920, 1080},
                                                      layout_of(from), layout_of(to));
                ASSERT_EQ(found.placement.has_value(), expected.placement.has_value()) << to_json(to);
                EXPECT_EQ(found.shape.value_or(MediaShape::RECTANGLE),
                          expected.shape.value_or(MediaShape::RECTANGLE));
                if (expected.placement)
                    expect_rect(*found.placement, *expected.placement, to.at("frame"));
            }
    const MediaItem placed = {.placement = NormRect{0.1, 0.1, 0.5, 0.5}};
    const auto kept = laid_out_anew(placed, EdlTrackKind::SCREEN, {1920, 1080}, layout_of(layouts[0]),
                                    layout_of(layouts[1]));
    expect_rect(*kept.placement, *placed.placement, "placed by hand");
}

TEST(Timeline, ValuesFollowTheirKeys)
{
    for (const Json& value : cases().at("values").as_array())
        for (const Json& at : value.at("at").as_array())
            EXPECT_DOUBLE_EQ(value_at(read_keys(value.at("keys")), ns(at.at(0)), -1),
                             at.at(1).to_number<double>())
                << to_json(value);
}

TEST(Timeline, ZoomsMasksAndTransitionsTakeTheirPlace)
{
    for (const Json& zoom : cases().at("zooms").as_array()) {
        const NormRect window = zoom_window({.scale = read_keys(zoom.at("scale")),
                                             .center_x = read_keys(zoom.at("x")),
                                             .center_y = read_keys(zoom.at("y"))},
                                            0);
        EXPECT_EQ((std::vector{window.x, window.y, window.w}),
                  from_value<std::vector<double>>(zoom.at("window")));
    }
    for (const Json& mask : cases().at("masks").as_array()) {
        const auto rect = from_value<std::vector<double>>(mask.at("rect"));
        const auto frame = from_value<std::vector<std::uint32_t>>(mask.at("frame"));
        const PixelBox box = mask_box(
            {.x = one_key(rect[0]), .y = one_key(rect[1]), .w = one_key(rect[2]), .h = one_key(rect[3])}, 0,
            frame[0], frame[1]);
        EXPECT_EQ((std::vector{box.x, box.y, box.width, box.height}),
                  from_value<std::vector<std::uint32_t>>(mask.at("box")));
    }
    for (const Json& transition : cases().at("transitions").as_array()) {
        EditDecisionList edl = {.duration_ns = ns(transition.at("duration"))};
        const auto& item = transition.at("item");
        add_item(track_of(edl, EdlTrackKind::TRANSITIONS),
                 new_item({ns(item.at(0)), ns(item.at(1))},
                          TransitionItem{.duration_ms = transition.at("length").to_number<std::uint32_t>()}));
        const auto windows = transition_windows(edl);
        const Json& expected = transition.at("window");
        ASSERT_EQ(windows.size(), expected.is_null() ? 0 : 1);
        if (!windows.empty()) {
            EXPECT_EQ(windows[0].start_ns, ns(expected.at(0)));
            EXPECT_EQ(windows[0].end_ns, ns(expected.at(1)));
        }
    }
}

TEST(Timeline, RegionsStayInsideTheFrame)
{
    for (const Json& region : cases().at("regions").as_array()) {
        const auto rect = from_value<std::vector<double>>(region.at("rect"));
        const auto frame = from_value<std::vector<std::uint32_t>>(region.at("frame"));
        const PixelBox box = region_box(
            {.x = one_key(rect[0]), .y = one_key(rect[1]), .w = one_key(rect[2]), .h = one_key(rect[3])}, 0,
            frame[0], frame[1]);
        EXPECT_EQ((std::vector{box.x, box.y, box.width, box.height}),
                  from_value<std::vector<std::uint32_t>>(region.at("box")));
    }
}

TEST(Timeline, CrossfadesJoinPicturesThatTouch)
{
    for (const Json& crossfade : cases().at("crossfades").as_array()) {
        EditDecisionList edl = {.duration_ns = 9'000'000'000};
        for (const Json& item : crossfade.at("items").as_array())
            add_item(track_of(edl, EdlTrackKind::SCREEN),
                     new_item({ns(item.at(0)), ns(item.at(1))}, MediaItem{}));
        const std::int64_t middle = ns(crossfade.at("middle"));
        add_item(track_of(edl, EdlTrackKind::TRANSITIONS),
                 new_item({middle - 1000, middle + 1000}, TransitionItem{TransitionStyle::CROSSFADE, 600}));
        auto found = crossfades(edl);
        const Json& still = crossfade.at("still");
        ASSERT_EQ(found.size(), still.is_null() ? 0 : 2) << to_json(crossfade);
        if (still.is_null())
            continue;
        const auto& items = track_of(edl, EdlTrackKind::SCREEN).items;
        EXPECT_EQ(found[items[0].id].after, ns(still));
        EXPECT_EQ(found[items[0].id].before, 0);
        EXPECT_EQ(found[items[1].id].before, ns(still));
    }
}

TEST(Timeline, EditsKeepWhatTheyDontTouch)
{
    for (const Json& edit : cases().at("edits").as_array()) {
        SCOPED_TRACE(to_json(edit.at("name")));
        EditDecisionList edl = read_list(edit.at("tracks"));
        const auto& wanted = edit.at("edit").as_object();
        if (const Json* range = wanted.if_contains("cut"))
            cut(edl, {ns(range->at(0)), ns(range->at(1))});
        else if (const Json* gap = wanted.if_contains("insert"))
            insert_gap(edl, ns(gap->at(0)), ns(gap->at(1)),
                       wanted.contains("locked") ? LockedTracks::MOVE : LockedTracks::STAY);
        else
            split(edl, ns(wanted.at("split")));
        expect_list(edl, read_list(edit.at("becomes")));
        EXPECT_EQ(edl.duration_ns, duration_ns(edl));
    }
}

constexpr std::int64_t SECOND = 1'000'000'000;

class RandomEdits
{
public:
    explicit RandomEdits(unsigned seed) : random(seed)
    {
        for (const EdlTrackKind kind : {EdlTrackKind::WEBCAM, EdlTrackKind::AUDIO})
            add_item(track_of(edl, kind), new_item({0, 60 * SECOND}, MediaItem{.source = {0, 60 * SECOND}}));
        for (int count = 0; count < 4; ++count) {
            const std::int64_t start = pick(0, 50 * SECOND);
            add_item(track_of(edl, EdlTrackKind::MASKS),
                     new_item({start, pick(start + 1, 60 * SECOND)},
                              MaskItem{.x = keys(0.8), .y = keys(0.8), .w = keys(0.3), .h = keys(0.3)}));
        }
        edl.duration_ns = duration_ns(edl);
        before = edl;
    }

    void edit()
    {
        const std::int64_t at = pick(0, edl.duration_ns);
        const std::int64_t length = pick(1, 3 * SECOND);
        if (pick(0, 1) == 0)
            cut(edl, {at, at + length});
        else
            insert_gap(edl, at, length, LockedTracks::MOVE);
    }

    // At a moment of the recording that is still shown, each mask must hide what it hid at first.
    void check()
    {
        const auto shown = stretches(edl);
        for (int count = 0; count < 40; ++count) {
            const std::int64_t source = pick(0, 60 * SECOND);
            const auto now = piece_time(shown, source);
            if (!now)
                continue;
            for (const auto& mask : items<MaskItem>(before)) {
                const bool hid = ranges::contains(mask.item.timeline, source);
                const auto found = std::ranges::find(edl.tracks[2].items, mask.item.id, &EdlItem::id);
                const bool hides =
                    found != edl.tracks[2].items.end() && ranges::contains(found->timeline, *now);
                ASSERT_EQ(hides, hid) << source;
                if (!hides)
                    continue;
                const PixelBox old_box = mask_box(mask.content, source, 1920, 1080);
                const PixelBox box = mask_box(std::get<MaskItem>(found->kind), *now, 1920, 1080);
                ASSERT_EQ(box.width, old_box.width);
                ASSERT_EQ(box.height, old_box.height);
                ASSERT_NEAR(box.x, old_box.x, 1) << source;
                ASSERT_NEAR(box.y, old_box.y, 1) << source;
            }
        }
    }

private:
    std::int64_t pick(std::int64_t least, std::int64_t most)
    {
        return std::uniform_int_distribution<std::int64_t>(least, std::max(least, most))(random);
    }

    Keys keys(double largest)
    {
        Keys made;
        for (std::int64_t count = pick(1, 6); count > 0; --count)
            made.push_back({pick(0, 60 * SECOND), largest * static_cast<double>(pick(1, 1000)) / 1000,
                            static_cast<Easing>(pick(0, 2))});
        return made;
    }

    std::mt19937 random;
    EditDecisionList edl;
    EditDecisionList before;
};

TEST(Timeline, MasksHideWhatTheyHidThroughAThousandSeriesOfEdits)
{
    for (unsigned series = 0; series < 1000; ++series) {
        SCOPED_TRACE(series);
        RandomEdits edits(series);
        for (int count = 0; count < 8; ++count)
            edits.edit();
        edits.check();
        if (testing::Test::HasFatalFailure())
            return;
    }
}

TEST(Timeline, APartIsAPieceOfItsOwn)
{
    EditDecisionList edl = read_list(parse_json(
        R"({"SCREEN": [["MEDIA", 0, 4000, 1000], ["MEDIA", 4000, 9000, 7000]], "MASKS": [["MASK", 3000, 5000, [[3000, 0], [5000, 1]]]]})"));
    add_item(track_of(edl, EdlTrackKind::TRANSITIONS), new_item({SECOND, 3 * SECOND}, TransitionItem{}));
    const EditDecisionList part = part_of(edl, {2 * SECOND, 6 * SECOND});
    EXPECT_EQ(part.duration_ns, 4 * SECOND);
    expect_list(
        part,
        read_list(parse_json(
            R"({"SCREEN": [["MEDIA", 0, 2000, 3000], ["MEDIA", 2000, 4000, 7000]], "MASKS": [["MASK", 1000, 3000, [[2000, 0.5]]]], "TRANSITIONS": []})")));
}

}

}
