#include "brand/component.h"

namespace vellamor::brand
{

void register_component(AppContext&, Router&) {}

}
