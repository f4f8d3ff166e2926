#pragma once

#include "core/context.h"
#include "core/router.h"
#include "privacy/scanner.h"

namespace vellamor::privacy
{

void watch_outside_questions(AppContext& context, Router& router,
                             const std::shared_ptr<const Scanner>& scanner);

}
