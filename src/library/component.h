#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::library
{

void register_component(AppContext& context, Router& router);

}
