#pragma once

#include "core/router.h"

namespace vellamor::media
{

// A few seconds of a list as they will be exported, at half the size.
void register_preview(AppContext& context, Router& router);

}
