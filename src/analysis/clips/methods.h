#pragma once

#include "core/router.h"

namespace vellamor::analysis
{

void register_clip_methods(AppContext& context, Router& router);

}
