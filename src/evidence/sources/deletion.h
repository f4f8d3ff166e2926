#pragma once

#include "core/context.h"

namespace vellamor::evidence
{

// Only of a source on which no claim relies. Says whether there was one.
bool delete_source(AppContext& context, const std::string& id);

}
