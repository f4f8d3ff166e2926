#pragma once

#include "core/router.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence
{

void register_guardian(AppContext& context, Router& router, const std::shared_ptr<Requests>& requests);

}
