#pragma once

#include "domain/records/edls.h"
#include "domain/records/frame.h"
#include "domain/records/sessions.h"

namespace vellamor::timeline
{

// The list for a frame of another form. Its pictures are laid out anew, unless the user has placed them.
// Highlighted regions and the centres of zooms stay with the pictures on which they lie; a region of which
// nothing is seen any more is left out. Masks stay as they are: they are drawn on each picture.
EditDecisionList for_frame(EditDecisionList edl, const RecordingSession& session, AspectPreset aspect,
                           const Frame& frame);

}
