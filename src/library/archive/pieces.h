#pragma once

#include "core/router.h"

namespace vellamor::library
{

// Every change of a piece leaves a version that says what it was.
void register_pieces(Router& router);

}
