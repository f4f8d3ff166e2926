#pragma once

#include "core/context.h"

namespace vellamor::evidence
{

// A copy that is restored is older than what this computer has heard since: a retraction goes on counting.
void keep_notices(AppContext& context, Queries& library);

}
