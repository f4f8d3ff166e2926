#pragma once

#include "core/router.h"

namespace vellamor::library
{

// What something is made from, and what would miss it.
void register_dependencies(Router& router);

}
