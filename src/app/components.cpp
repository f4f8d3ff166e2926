#include "app/components.h"

namespace vellamor
{

void register_components(AppContext&, Router&) {}

}
