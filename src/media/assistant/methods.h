#pragma once

#include "core/router.h"

namespace vellamor::media
{

void register_assistant_methods(AppContext& context, Router& router);

}
