#include "library/ideas/methods.h"

#include "core/platform.h"
#include "library/ideas/inbox.h"
#include "library/ideas/learning.h"
#include "library/ideas/refresh.h"

namespace vellamor::library
{

namespace
{

std::vector<Capability> capabilities()
{
    return {{.id = "library.ideas_ranking",
             .label = "Orden de las ideas",
             .availability = Availability::AVAILABLE,
             .note = "Aprende de lo que aceptas y descartas. En Ideas puedes ver por qué, reiniciarlo y "
                     "desactivarlo.",
             .implementation = "modelo lineal interpretable"}};
}

}

void register_ideas(AppContext& context, Router& router)
{
    using namespace std::chrono_literals;
    platform::register_capabilities(context, capabilities);
    router.add("library.ideas", list_ideas);
    router.add("library.idea", get_idea);
    router.add("library.idea_create", create_idea);
    router.add("library.idea_update", update_idea);
    router.add("library.idea_decide", decide_idea);
    router.add("library.idea_convert", convert_idea);
    router.add("library.ranking_state", ranking_state);
    router.add("library.ranking_reset", reset_ranking);
    router.add("library.ranking_restore", restore_ranking);
    router.add("library.ranking_set_enabled", [](AppContext& context, const EnabledArg& args) {
        return switch_ranking(context, args.enabled);
    });

    context.jobs.add(REFRESH_IDEAS, refresh_ideas);
    context.repeat(25s, 20min, refresh_ideas_if_due);
    router.add("library.ideas_refresh", queue_ideas_refresh);
    router.add("library.feeds_status", feeds_status);
    router.add("library.feeds_set_auto", switch_feeds);
}

}
