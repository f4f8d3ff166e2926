#include "library/component.h"

namespace vellamor::library
{

void register_component(AppContext&, Router&) {}

}
