#include "editorial/component.h"

namespace vellamor::editorial
{

void register_component(AppContext&, Router&) {}

}
