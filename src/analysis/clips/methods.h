#pragma once

#include "core/router.h"

namespace vellamor::analysis
{

// Cuts and clips of a recording, and the job that proposes clips.
void register_clip_methods(AppContext& context, Router& router);

}
