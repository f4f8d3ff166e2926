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
    return {{.id = "library.novelties",
             .label = "Novedades por área (PubMed y OpenAlex)",
             .availability = Availability::AVAILABLE,
             .note = "Búsquedas que puedes ver y cambiar, hechas con los descriptores MeSH que has elegido. "
                     "Solo se hacen con la aplicación abierta.",
             .implementation = "E-utilities (NLM) y OpenAlex"}};
}

}

std::function<void()> register_novelties(AppContext& context, Router& router)
{
    using namespace std::chrono_literals;
    platform::register_capabilities(context, capabilities);
    context.jobs.add(REFRESH_NOVELTIES, refresh_novelties);
    // Does at once what is otherwise done now and then.
    const auto search_now = context.repeat(40s, 30min, refresh_novelties_if_due);
    router.add("library.novelties_refresh", queue_novelties_refresh);
    router.add("library.novelties", list_novelties);
    router.add("library.novelties_summary", summarize_novelties);
    router.add("library.novelties_seen", note_seen);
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
