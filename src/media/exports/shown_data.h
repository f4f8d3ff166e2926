#pragma once

#include "core/context.h"

namespace vellamor::media
{

// Tells whether what a video has shown of a patient is gone from its edit by now.
void offer_shown_data(AppContext& context);

}
