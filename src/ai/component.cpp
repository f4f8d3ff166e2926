#include "ai/component.h"

namespace vellamor::ai
{

void register_component(AppContext&, Router&) {}

}
