#pragma once

#include "core/context.h"
#include "core/router.h"

#include <functional>

namespace vellamor::library
{

// The subjects that the author follows, and the searches by which new literature of them is found. When he
// has changed any of these, they are searched anew by what is given here.
void register_areas(
    Router& router, const std::function<void()>& search_now = [] {});

}
