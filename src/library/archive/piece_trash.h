#pragma once

#include "core/router.h"

namespace vellamor::library
{

void register_piece_trash(Router& router);

}
