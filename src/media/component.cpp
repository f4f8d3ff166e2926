#include "media/component.h"

#include "media/edls/methods.h"

namespace vellamor::media
{

void register_component(AppContext&, Router& router)
{
    register_edl_methods(router);
}

}
