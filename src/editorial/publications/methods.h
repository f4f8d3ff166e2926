#pragma once

#include "core/router.h"

namespace vellamor::editorial
{

void register_publication_methods(Router& router);

}
