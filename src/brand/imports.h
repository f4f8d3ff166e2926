#pragma once

#include "brand/kit/storage.h"
#include "core/uploads.h"

// Fonts and logos of the author's own.
namespace vellamor::brand
{

void register_imports(Router& router, const std::shared_ptr<BrandChanges>& changes,
                      const std::shared_ptr<Uploads>& uploads);

}
