#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::library
{

void register_copies(AppContext& context, Router& router);

}
