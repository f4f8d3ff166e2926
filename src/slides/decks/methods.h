#pragma once

#include "core/router.h"

namespace vellamor::slides
{

void register_decks(Router& router);

}
