#pragma once

#include "core/router.h"

namespace vellamor::library
{

// The pieces by their status, and the tags in use.
void register_board(Router& router);

}
