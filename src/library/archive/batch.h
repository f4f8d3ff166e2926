#pragma once

#include "core/router.h"

namespace vellamor::library
{

// One change of many projects or pieces.
void register_batch(Router& router);

}
