#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor
{

void register_privacy(AppContext& context, Router& router);

}
