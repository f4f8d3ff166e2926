#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::app
{

// Adds a component's methods to the router, and its job kinds, capabilities and services to the context.
using RegisterComponent = void (*)(AppContext& context, Router& router);

// The core and every component, in the order of their start. The build finds them.
std::span<const RegisterComponent> components();

}
