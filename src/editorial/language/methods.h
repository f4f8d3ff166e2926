#pragma once

#include "core/router.h"

namespace vellamor::editorial
{

void register_language_methods(Router& router);

}
