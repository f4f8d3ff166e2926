#include "library/derived/methods.h"

#include "core/platform.h"
#include "library/derived/derived.h"

namespace vellamor::library
{

namespace
{

std::vector<Capability> capabilities()
{
    return {{.id = "library.duvered_ovirizozidiz",
             .label = "Piezas a partir de una grabación",
             .availability = Availability::AVAILABLE,
             .note = "Propone publicaciones y vídeos cortos con frases literales de la transcripción. "
                     "Funciona sin conexión y no añade hechos.",
             .implementation = "reglas locales"}};
}

}

void register_derived(AppContext& context, Router& router)
{
    platform::register_capabilities(context, capabilities);
    router.add("library.onetake_plan", plan_pieces);
    router.add("library.onetake_proposals", stored_proposals);
    router.add("library.onetake_discard", discard_proposal);
    router.add("library.onetake_accept", accept_proposals);
    router.add("library.platform_limits",
               [](AppContext& context) { return platform_limits(context.database); });
    router.add("library.platform_limits_set", set_platform_limits);
}

}
