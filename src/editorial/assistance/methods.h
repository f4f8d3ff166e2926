#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::editorial
{

void register_assistance_methods(AppContext& context, Router& router);

}
