#pragma once

#include "domain/records/edls.h"
#include "domain/records/visual_identity.h"
#include "domain/subtitle_script/writing.h"

namespace vellamor::subtitle_script
{

// The texts of a piece as ffmpeg draws them into its picture: subtitles, titles, labels and cards.
std::string piece_script(const EditDecisionList& edl, const Frame& frame, const VisualIdentity& visual,
                         bool burn_subtitles);

}
