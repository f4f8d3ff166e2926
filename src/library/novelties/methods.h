#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::library
{

// New articles and guidelines of the author's areas.
void register_novelties(AppContext& context, Router& router);

}
