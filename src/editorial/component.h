/*
 * Declares the one call that puts the editorial methods on a router.
 */
#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::editorial
{

void register_component(AppContext& context, Router& router);

}
