#pragma once

#include "core/router.h"

namespace vellamor::library
{

// The page on which the program opens, and the notes that are typed there.
void register_home(Router& router);

}
