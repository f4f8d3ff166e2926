#pragma once

#include "core/router.h"

namespace vellamor::library
{

// The tree of lines, series and projects, and what one project holds.
void register_projects(Router& router);

}
