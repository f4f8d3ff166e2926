#include "analysis/component.h"

namespace vellamor::analysis
{

void register_component(AppContext&, Router&) {}

}
