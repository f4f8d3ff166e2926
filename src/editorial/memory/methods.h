#pragma once

#include "core/router.h"

namespace vellamor::editorial
{

void register_memory_methods(Router& router);

}
