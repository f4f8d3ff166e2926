#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::library
{

// What the author may tell next.
void register_ideas(AppContext& context, Router& router);

}
