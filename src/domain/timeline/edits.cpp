#include "domain/timeline/edits.h"

#include "core/id.h"
#include "domain/time_ranges.h"
#include "domain/timeline/keys.h"
#include "domain/timeline/reading.h"
#include "domain/timeline/subtitles.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace vellamor::timeline
{

namespace
{

constexpr std::int64_t SHORTEST = 100'000'000;
// Texts that start this close to an insertion start at it.
constexpr std::int64_t SAME_MOMENT = 2'000'000;

std::string_view name_of_new(EdlTrackKind kind)
{
    switch (kind) {
    case EdlTrackKind::SUBTITLES:
        return "Subtítulos";
    case EdlTrackKind::TITLES:
        return "Títulos y rótulos";
    case EdlTrackKind::CITATIONS:
        return "Rótulos bibliográficos";
    case EdlTrackKind::OVERLAYS:
        return "Zoom y cursor";
    case EdlTrackKind::MASKS:
        return "Máscaras de privacidad";
    case EdlTrackKind::MARKERS:
        return "Marcadores";
    case EdlTrackKind::TRANSITIONS:
        return "Transiciones";
    default:
        return "Pista";
    }
}

std::vector<Keys*> keys_of(EdlItemKind& kind)
{
    if (auto* mask = std::get_if<MaskItem>(&kind))
        return {&mask->x, &mask->y, &mask->w, &mask->h};
    if (auto* region = std::get_if<RegionHighlightItem>(&kind))
        return {&region->x, &region->y, &region->w, &region->h};
    if (auto* zoom = std::get_if<ZoomItem>(&kind))
        return {&zoom->scale, &zoom->center_x, &zoom->center_y};
    return {};
}

bool lasts_as_long_as_picture(const EdlItemKind& kind)
{
    return std::holds_alternative<MaskItem>(kind) || std::holds_alternative<ZoomItem>(kind) ||
           std::holds_alternative<RegionHighlightItem>(kind) ||
           std::holds_alternative<CursorHighlightItem>(kind);
}

bool is_media(const EdlItem& item)
{
    return std::holds_alternative<MediaItem>(item.kind);
}

void shift(EdlItem& item, std::int64_t by)
{
    item.timeline.start_ns += by;
    item.timeline.end_ns += by;
    for (Keys* keys : keys_of(item.kind))
        move(*keys, by);
}

EdlItem slice(EdlItem item, const TimeRange& range)
{
    auto& source = std::get<MediaItem>(item.kind).source;
    source.start_ns += range.start_ns - item.timeline.start_ns;
    source.end_ns += range.end_ns - item.timeline.end_ns;
    item.timeline = range;
    return item;
}

bool is_speech_locked(const EditDecisionList& edl)
{
    const EdlTrack* const speech = speech_track(edl);
    return speech && speech->locked;
}

// A mask that stays while a picture moves, or moves while one stays, may hide something else from then on. A
// subtitle that stays while the speech moves says something else.
void review_locked(EditDecisionList& edl, std::int64_t from)
{
    const auto lasts_longer = [&](const EdlItem& item) { return item.timeline.end_ns > from; };
    for (EdlTrack& track : edl.tracks) {
        const bool apart = std::ranges::any_of(edl.tracks, [&](const EdlTrack& other) {
            return is_picture(other.kind) && other.locked != track.locked &&
                   std::ranges::any_of(other.items, lasts_longer);
        });
        const bool is_left_behind = track.locked && !is_speech_locked(edl);
        for (EdlItem& item : track.items) {
            if (auto* mask = std::get_if<MaskItem>(&item.kind); mask && apart && lasts_longer(item))
                mask->needs_manual_review = true;
            if (auto* subtitle = std::get_if<SubtitleItem>(&item.kind);
                subtitle && is_left_behind && lasts_longer(item))
                subtitle->needs_manual_review = true;
        }
    }
}

std::vector<TimeRange> media_ranges(const EditDecisionList& edl, LockedTracks locked)
{
    std::vector<TimeRange> found;
    for (const auto& media : items<MediaItem>(edl, Hidden::INCLUDED))
        if (!media.track.locked || locked == LockedTracks::MOVE)
            found.push_back(media.item.timeline);
    return found;
}

// A rest that would be too short goes too, on all tracks alike.
TimeRange without_short_rests(const EditDecisionList& edl, TimeRange range)
{
    const auto media = media_ranges(edl, LockedTracks::STAY);
    for (bool grown = true; grown;) {
        grown = false;
        for (const TimeRange& item : media) {
            const bool left = item.start_ns < range.start_ns && range.start_ns < item.end_ns &&
                              range.start_ns - item.start_ns < SHORTEST;
            const bool right = item.start_ns < range.end_ns && range.end_ns < item.end_ns &&
                               item.end_ns - range.end_ns < SHORTEST;
            if (left)
                range.start_ns = item.start_ns;
            if (right)
                range.end_ns = item.end_ns;
            grown = grown || left || right;
        }
    }
    return range;
}

// The nearest moment at which nothing is parted too close to its edge.
std::int64_t without_short_rests(const EditDecisionList& edl, std::int64_t at, LockedTracks locked)
{
    const auto media = media_ranges(edl, locked);
    std::vector<std::int64_t> moments = {at};
    for (const TimeRange& item : media)
        for (const std::int64_t edge : {item.start_ns, item.end_ns})
            if (std::abs(edge - at) < SHORTEST)
                moments.push_back(edge);
    std::ranges::stable_sort(moments, {}, [&](std::int64_t moment) { return std::abs(moment - at); });
    const auto found = std::ranges::find_if(moments, [&](std::int64_t moment) {
        return std::ranges::none_of(media, [&](const TimeRange& item) {
            return item.start_ns < moment && moment < item.end_ns &&
                   std::min(moment - item.start_ns, item.end_ns - moment) < SHORTEST;
        });
    });
    return found == moments.end() ? at : *found;
}

void split(EdlTrack& track, std::int64_t at, std::int64_t shortest)
{
    std::vector<EdlItem> items;
    for (EdlItem& item : track.items) {
        const auto [start, end] = item.timeline;
        if (!is_media(item) || at - start < shortest || end - at < shortest) {
            items.push_back(std::move(item));
            continue;
        }
        items.push_back(slice(item, {start, at}));
        items.push_back(slice(std::move(item), {at, end}));
        items.back().id = new_id();
    }
    track.items = std::move(items);
}

void cut_media(const EdlItem& item, const TimeRange& range, std::vector<EdlItem>& rest)
{
    const auto [start, end] = item.timeline;
    const bool has_left = range.start_ns - start >= SHORTEST;
    if (has_left)
        rest.push_back(slice(item, {start, range.start_ns}));
    if (end - range.end_ns < SHORTEST)
        return;
    rest.push_back(slice(item, {range.end_ns, end}));
    shift(rest.back(), range.start_ns - range.end_ns);
    if (has_left)
        rest.back().id = new_id();
}

void cut_other(EdlItem item, const TimeRange& range, std::vector<EdlItem>& rest)
{
    const std::int64_t removed = range.end_ns - range.start_ns;
    const auto [start, end] = item.timeline;
    item.timeline = {std::min(start, range.start_ns), std::max(end - removed, range.start_ns)};
    if (ranges::length(item.timeline) == 0)
        return;
    if (auto* subtitle = std::get_if<SubtitleItem>(&item.kind))
        subtitle->needs_manual_review = true;
    for (Keys* keys : keys_of(item.kind))
        if (start >= range.start_ns)
            move(*keys, -removed);
        else if (end > range.end_ns)
            *keys = without(std::move(*keys), range);
    rest.push_back(std::move(item));
}

constexpr std::int64_t EVER = std::numeric_limits<std::int64_t>::max() / 2;

// Subtitles stay with a speech that stays.
std::vector<Passage> passages_of_speech(const EditDecisionList& edl, LockedTracks locked,
                                        std::vector<Passage> passages)
{
    if (locked == LockedTracks::STAY && is_speech_locked(edl))
        return {{{-EVER, EVER}, 0}};
    return passages;
}

}

EdlTrack new_track(EdlTrackKind kind, std::string name)
{
    return {.id = new_id(), .kind = kind, .name = std::move(name), .items = {}};
}

EdlItem new_item(const TimeRange& timeline, EdlItemKind kind)
{
    return {.id = new_id(), .timeline = timeline, .kind = std::move(kind)};
}

EdlTrack& track_of(EditDecisionList& edl, EdlTrackKind kind)
{
    const auto found = std::ranges::find(edl.tracks, kind, &EdlTrack::kind);
    return found != edl.tracks.end()
               ? *found
               : edl.tracks.emplace_back(new_track(kind, std::string(name_of_new(kind))));
}

void sort_items(EdlTrack& track)
{
    std::ranges::stable_sort(track.items, {}, [](const EdlItem& item) { return item.timeline.start_ns; });
}

void add_item(EdlTrack& track, EdlItem item)
{
    track.items.push_back(std::move(item));
    sort_items(track);
}

void cut(EditDecisionList& edl, const TimeRange& wanted)
{
    const std::int64_t start = std::max<std::int64_t>(wanted.start_ns, 0);
    TimeRange range = {start, std::min(wanted.end_ns, std::max(edl.duration_ns, start))};
    if (ranges::length(range) == 0)
        return;
    range = without_short_rests(edl, range);
    review_locked(edl, range.start_ns);
    const auto speech = stretches(edl);
    const auto passages = passages_of_speech(edl, LockedTracks::STAY,
                                             {{{-EVER, range.start_ns}, 0},
                                              {range, std::nullopt},
                                              {{range.end_ns, EVER}, range.start_ns - range.end_ns}});
    for (EdlTrack& track : edl.tracks) {
        if (track.locked)
            continue;
        std::vector<EdlItem> rest;
        for (EdlItem& item : track.items)
            if (auto followed =
                    follow_speech(item, speech, passages, rest.empty() ? nullptr : &rest.back())) {
                std::ranges::move(*followed, std::back_inserter(rest));
            } else if (item.timeline.end_ns <= range.start_ns) {
                rest.push_back(std::move(item));
            } else if (item.timeline.start_ns >= range.end_ns) {
                shift(item, range.start_ns - range.end_ns);
                rest.push_back(std::move(item));
            } else if (is_media(item)) {
                cut_media(item, range, rest);
            } else {
                cut_other(std::move(item), range, rest);
            }
        track.items = std::move(rest);
        sort_items(track);
    }
    edl.duration_ns = duration_ns(edl);
}

std::int64_t insert_gap(EditDecisionList& edl, std::int64_t wanted, std::int64_t length, LockedTracks locked)
{
    if (length <= 0)
        return wanted;
    const std::int64_t at = without_short_rests(edl, wanted, locked);
    if (locked == LockedTracks::STAY)
        review_locked(edl, at);
    const auto speech = stretches(edl);
    const auto passages = passages_of_speech(edl, locked, {{{-EVER, at}, 0}, {{at, EVER}, length}});
    for (EdlTrack& track : edl.tracks) {
        if (track.locked && locked == LockedTracks::STAY)
            continue;
        split(track, at, 1);
        std::vector<EdlItem> items;
        for (EdlItem& item : track.items) {
            if (auto followed =
                    follow_speech(item, speech, passages, items.empty() ? nullptr : &items.back())) {
                std::ranges::move(*followed, std::back_inserter(items));
                continue;
            }
            const bool follows_picture = lasts_as_long_as_picture(item.kind);
            if (item.timeline.start_ns >= at - (follows_picture ? 0 : SAME_MOMENT)) {
                shift(item, length);
            } else if (item.timeline.end_ns > at && follows_picture) {
                item.timeline.end_ns += length;
                for (Keys* keys : keys_of(item.kind))
                    *keys = with_gap(std::move(*keys), at, length);
            }
            items.push_back(std::move(item));
        }
        track.items = std::move(items);
        sort_items(track);
    }
    edl.duration_ns = duration_ns(edl);
    return at;
}

void split(EditDecisionList& edl, std::int64_t at)
{
    for (EdlTrack& track : edl.tracks)
        if (!track.locked && (is_picture(track.kind) || track.kind == EdlTrackKind::AUDIO))
            split(track, at, SHORTEST);
}

EditDecisionList part_of(EditDecisionList edl, const TimeRange& range)
{
    for (EdlTrack& track : edl.tracks) {
        std::erase_if(track.items, [&](const EdlItem& item) {
            const bool is_whole =
                item.timeline.start_ns >= range.start_ns && item.timeline.end_ns <= range.end_ns;
            return !ranges::overlap(item.timeline, range) ||
                   (std::holds_alternative<TransitionItem>(item.kind) && !is_whole);
        });
        for (EdlItem& item : track.items) {
            const TimeRange shown = ranges::shared(item.timeline, range);
            if (is_media(item))
                item = slice(std::move(item), shown);
            item.timeline = shown;
            shift(item, -range.start_ns);
        }
    }
    edl.duration_ns = ranges::length({range.start_ns, std::min(edl.duration_ns, range.end_ns)});
    return edl;
}

}
