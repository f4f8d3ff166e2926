#pragma once

#include "core/router.h"

namespace vellamor::evidence
{

void register_claims(Router& router);

}
