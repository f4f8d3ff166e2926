#pragma once

#include "core/time.h"

#include <functional>

namespace vellamor
{

// What a component brings to its proper end before the program closes, such as a recording. It has until the
// given moment; what isn't finished then is cut off.
//
//     context.services.provide(std::make_shared<FinishWork>([&](Deadline until) { … }));
using FinishWork = std::function<void(Deadline until)>;

}
