#pragma once

#include "domain/ass/writing.h"
#include "domain/records/edls.h"
#include "domain/records/visual_identity.h"

namespace vellamor::ass
{

// The texts of a piece as ffmpeg draws them into its picture: subtitles, titles, labels and cards.
std::string piece_script(const EditDecisionList& edl, const Frame& frame, const VisualIdentity& visual,
                         bool burn_subtitles);

}
