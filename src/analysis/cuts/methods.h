#pragma once

#include "core/router.h"

namespace vellamor::analysis
{

void register_cut_methods(AppContext& context, Router& router);

}
