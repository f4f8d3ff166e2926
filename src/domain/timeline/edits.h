#pragma once

#include "domain/records/edls.h"

// Changes of a list in memory; whoever keeps the result validates and stores it. The page cuts, inserts and
// splits in the same way (ui/src/views/montaje/list); cases.json holds both to it.
//
// No change leaves a picture or sound that lasts less than a tenth of a second.
namespace vellamor::timeline
{

// The first track of the kind, made at the end when there is none.
EdlTrack& track_of(EditDecisionList& edl, EdlTrackKind kind);
EdlTrack new_track(EdlTrackKind kind, std::string name);
EdlItem new_item(const TimeRange& timeline, EdlItemKind kind);
// Keeps the track's items in the order of their starts.
void add_item(EdlTrack& track, EdlItem item);
void sort_items(EdlTrack& track);

// Takes the time out and closes the gap. Locked tracks stay as they are.
void cut(EditDecisionList& edl, const TimeRange& range);

enum class LockedTracks { STAY, MOVE };
// Opens a gap and returns where: a little beside the wanted moment when something too short would be left
// there. Titles and subtitles that have begun end when they did; masks, zooms and highlights last as long as
// the picture under them.
std::int64_t insert_gap(EditDecisionList& edl, std::int64_t at, std::int64_t length, LockedTracks locked);

// Pictures and sounds of tracks that aren't locked.
void split(EditDecisionList& edl, std::int64_t at);

// A piece of its own that shows what the list shows in the range.
EditDecisionList part_of(EditDecisionList edl, const TimeRange& range);

}
