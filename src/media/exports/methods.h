#pragma once

#include "core/router.h"

namespace vellamor::media
{

void register_export_methods(AppContext& context, Router& router);

}
