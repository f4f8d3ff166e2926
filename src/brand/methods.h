#pragma once

#include "brand/kit/storage.h"
#include "core/router.h"
#include "core/uploads.h"

namespace vellamor::brand
{

void register_methods(Router& router, const std::shared_ptr<BrandChanges>& changes,
                      const std::shared_ptr<Uploads>& uploads);

}
