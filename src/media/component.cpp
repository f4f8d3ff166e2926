#include "media/component.h"

namespace vellamor::media
{

void register_component(AppContext&, Router&) {}

}
