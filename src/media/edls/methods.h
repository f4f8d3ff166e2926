#pragma once

#include "core/router.h"

namespace vellamor::media
{

void register_edl_methods(AppContext& context, Router& router);

}
