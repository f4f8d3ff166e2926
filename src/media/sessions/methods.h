#pragma once

#include "core/router.h"

namespace vellamor::media
{

// What becomes of a recording once it has ended: its check, its light copies, and all that follows.
void register_session_methods(AppContext& context, Router& router);

}
