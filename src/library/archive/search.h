#pragma once

#include "core/router.h"

namespace vellamor::library
{

// What is found in the whole library, with its project, status and tags.
void register_search(Router& router);

}
