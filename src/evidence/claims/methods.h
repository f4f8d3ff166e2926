/*
 * Declares the one call that makes the claim methods reachable.
 */
#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::evidence
{

void register_claims(AppContext& context, Router& router);

}
