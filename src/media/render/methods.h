#pragma once

#include "core/router.h"

namespace vellamor::media
{

// A few seconds of a list as they will be exported, at half the size.
void register_render_methods(AppContext& context, Router& router);

}
