#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::privacy
{

void register_component(AppContext& context, Router& router);

}
