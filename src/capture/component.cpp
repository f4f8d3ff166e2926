#include "capture/component.h"

namespace vellamor::capture
{

void register_component(AppContext&, Router&) {}

}
