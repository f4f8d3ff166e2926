#include "library/component.h"

#include "library/archive/methods.h"
#include "library/areas/methods.h"
#include "library/copies/methods.h"
#include "library/derived/methods.h"
#include "library/ideas/methods.h"
#include "library/novelties/methods.h"

namespace vellamor::library
{

void register_component(AppContext& context, Router& router)
{
    register_archive(context, router);
    register_areas(router, register_novelties(context, router));
    register_copies(context, router);
    register_ideas(context, router);
    register_derived(context, router);
}

}
