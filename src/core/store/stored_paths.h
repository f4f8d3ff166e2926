#pragma once

#include "core/context.h"

namespace vellamor::store
{

// After a folder was moved: every stored path that is the old one or lies below it follows, in records, in
// what says more about them, and in their versions.
void move_paths(AppContext& context, Transaction& transaction, const std::string& from,
                const std::string& to);

}
