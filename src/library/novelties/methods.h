#pragma once

#include "core/context.h"
#include "core/router.h"

#include <functional>

namespace vellamor::library
{

// New articles and guidelines of the author's areas. Gives a function that looks at once for what hasn't been
// searched for yet, if the author has left that to the program.
std::function<void()> register_novelties(AppContext& context, Router& router);

}
