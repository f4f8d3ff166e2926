/*
 * Declares the function that adds the archive's methods to a router.
 */
#pragma once

#include "core/router.h"

namespace vellamor::library
{

void register_archive(AppContext& context, Router& router);

}
