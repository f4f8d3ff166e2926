#pragma once

#include "core/uploads.h"

namespace vellamor
{

class AppContext;

}

namespace vellamor::slides
{

// The page draws the files of a deck and hands them over one by one. Here it is decided whether they may
// leave, and they are listed.
void register_exports(AppContext& context, Router& router, const std::shared_ptr<Uploads>& uploads);

}
