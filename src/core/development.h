#pragma once

#include "core/context.h"

namespace vellamor
{

// For methods with which only developers try things. Fails everywhere but in the development server, and
// there too unless this machine may be asked.
void require_development(const AppContext& context);

}
