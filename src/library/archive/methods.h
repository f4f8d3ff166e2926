#pragma once

#include "core/router.h"

namespace vellamor::library
{

void register_archive(Router& router);

}
