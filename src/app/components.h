#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor
{

// Lets every component add its methods to the router, and its job kinds, capabilities and services to the
// context.
void register_components(AppContext& context, Router& router);

}
