#include "slides/component.h"

namespace vellamor::slides
{

void register_component(AppContext&, Router&) {}

}
