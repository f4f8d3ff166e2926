#pragma once

#include "brand/kit/storage.h"
#include "core/router.h"
#include "core/uploads.h"

namespace vellamor::brand
{

// The files that tell others how the brand is used. The page draws the sheet and the pictures, the rest is
// written here.
void register_sheets(AppContext& context, Router& router, const std::shared_ptr<Uploads>& uploads);

}
