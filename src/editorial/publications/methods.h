#pragma once

#include "core/router.h"

namespace vellamor::editorial
{

void register_publication_methods(AppContext& context, Router& router);

}
