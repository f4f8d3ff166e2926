#pragma once

#include "core/context.h"
#include "media/assistant/records.h"

namespace vellamor::media
{

// How much a region is enlarged to fill half of the frame.
double framing_scale(const NormRect& region);

// Each proposal becomes an edit at the moment of the recording for which it was made, or is skipped with a
// reason. Nothing is stored: the page keeps the list like every other edit.
AssistantApplyResult apply_proposals(AppContext& context, const AssistantApplyArgs& args);

}
