#include "library/component.h"

#include "library/archive/methods.h"
#include "library/areas/methods.h"
#include "library/copies/methods.h"

namespace vellamor::library
{

void register_component(AppContext& context, Router& router)
{
    register_archive(router);
    register_areas(router);
    register_copies(context, router);
}

}
