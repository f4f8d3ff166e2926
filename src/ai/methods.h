#pragma once

#include "ai/gateway.h"
#include "core/router.h"

namespace vellamor::ai
{

void register_methods(Router& router, const std::shared_ptr<Keys>& keys,
                      const std::shared_ptr<PendingRequests>& pending,
                      const std::shared_ptr<Gateway>& gateway);

}
