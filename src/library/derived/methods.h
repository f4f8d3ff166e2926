#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::library
{

// The pieces that one recording gives.
void register_derived(AppContext& context, Router& router);

}
