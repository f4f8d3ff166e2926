#pragma once

#include "core/router.h"

namespace vellamor
{

// Projects, pieces and whatever else every view reads.
void register_domain(AppContext& context, Router& router);

}
