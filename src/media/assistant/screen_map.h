#pragma once

#include "core/context.h"
#include "domain/records/edls.h"

namespace vellamor::media
{

// A text that was read on the recorded screen, and when it stood there, in the time of the recording.
struct ScreenElement {
    std::string id;
    std::string text;
    NormRect rect;
    std::int64_t first_seen_ns = 0;
    std::int64_t last_seen_ns = 0;
    // May tell who somebody is: the text stays on this computer.
    bool sensitive = false;
};
RECORD(ScreenElement, id, text, rect, first_seen_ns, last_seen_ns, sensitive)

// The place is a fraction of the screen, the time that of the recording.
struct ScreenClick {
    std::string id;
    std::int64_t at_ns = 0;
    double x = 0;
    double y = 0;
};
RECORD(ScreenClick, id, at_ns, x, y)

// What is known of a recorded screen without looking at it.
struct ScreenMap {
    // Whether any text could be read.
    bool available = false;
    std::vector<ScreenElement> elements;
    std::vector<ScreenClick> clicks;
    std::uint32_t frames_read = 0;
    // Tells the user what is missing.
    std::optional<std::string> note;
};
RECORD(ScreenMap, available, elements, clicks, frames_read, note)

// Of what a piece shows of the screen; empty when it shows none. Takes some seconds the first time. What
// can't be read is missing, and the note says so.
ScreenMap screen_map(AppContext& context, const EditDecisionList& edl);

// The text that a click points at. Null when there is none near.
const ScreenElement* element_at(const std::vector<ScreenElement>& elements, const ScreenClick& click);

// Only with this, and once for a context, is there a screen_map.
void remember_screens(AppContext& context);

}
