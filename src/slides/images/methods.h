#pragma once

#include "core/router.h"
#include "core/uploads.h"

namespace vellamor::slides
{

void register_images(AppContext& context, Router& router, const std::shared_ptr<Uploads>& uploads);

}
