#pragma once

#include "core/router.h"

namespace vellamor::editorial
{

void register_script_methods(Router& router);

}
