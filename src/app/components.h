#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor
{

// Lets every component register what it offers, in order.
void register_components(AppContext& context, Router& router);

}
