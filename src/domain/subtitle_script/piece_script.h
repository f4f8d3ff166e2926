#pragma once

#include "domain/records/edls.h"
#include "domain/records/visual_identity.h"
#include "domain/subtitle_script/writing.h"

namespace vellamor::subtitle_script
{

// How far texts stay from the edges, in pixels. Upright videos leave room for what their platforms write over
// them.
struct SafeMargins {
    double side = 0;
    double top = 0;
    double bottom = 0;
};

SafeMargins safe_margins(AspectPreset aspect, const Frame& frame, const VisualIdentity& visual);

// How many letters have room in a line of a subtitle. A longer line is drawn smaller.
std::size_t letters_in_subtitle(AspectPreset aspect, const Frame& frame, const VisualIdentity& visual);

// The texts of a piece as ffmpeg draws them into its picture: subtitles, titles, labels and cards.
std::string piece_script(const EditDecisionList& edl, const Frame& frame, const VisualIdentity& visual,
                         bool burn_subtitles);

}
