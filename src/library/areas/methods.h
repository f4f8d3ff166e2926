#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::library
{

// The subjects that the author follows, and the searches by which new literature of them is found.
void register_areas(Router& router);

}
