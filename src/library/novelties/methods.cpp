#include "library/novelties/methods.h"

#include "core/platform.h"
#include "core/settings.h"
#include "library/novelties/listing.h"
#include "library/novelties/refresh.h"

namespace vellamor::library
{

namespace
{

std::vector<Capability> capabilities()
{
    return {
        {.id = "library.novelties",
         .label = "Novedades por área (PubMed y OpenAlex)",
         .availability = Availability::AVAILABLE,
         .note =
             "Estrategias de búsqueda deterministas y editables a partir de descriptores MeSH confirmados en "
             "la "
             "NLM. Se ejecutan solo con la aplicación abierta y a través de la lista de destinos permitidos.",
         .implementation = "E-utilities (NLM) y OpenAlex"}};
}

}

std::function<void()> register_novelties(AppContext& context, Router& router)
{
    platform::register_capabilities(context, capabilities);
    const auto search_now = register_novelty_searches(context, router);
    router.add("library.novelties", list_novelties);
    router.add("library.novelties_summary", summarize_novelties);
    router.add("library.novelty_sightings", novelty_sightings);
    router.add("library.novelty_to_idea", make_idea);
    router.add("library.novelties_set_auto", [=](AppContext& context, const EnabledArg& args) {
        settings::set(context.database, AUTO_NOVELTIES, args.enabled);
        search_now();
        return list_novelties(context, {});
    });
    return search_now;
}

}
