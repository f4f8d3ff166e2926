#pragma once

#include "app/backend.h"

namespace vellamor::app
{

// What only the development server offers, to try things out.
void add_dev_methods(Backend& backend);

}
