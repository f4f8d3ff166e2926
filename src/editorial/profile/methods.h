#pragma once

#include "core/router.h"

namespace vellamor::editorial
{

void register_profile_methods(Router& router);

}
