#include "evidence/component.h"

namespace vellamor::evidence
{

void register_component(AppContext&, Router&) {}

}
