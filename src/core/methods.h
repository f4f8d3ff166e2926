#pragma once

#include "core/router.h"

namespace vellamor
{

// The methods that belong to no single area.
void register_core(AppContext& context, Router& router);

}
