#pragma once

#include "core/router.h"

namespace vellamor::library
{

// A project goes in two steps: into the trash, from which it comes back whole, and then for good with its
// recordings.
void register_trash(AppContext& context, Router& router);

}
