#include "library/areas/methods.h"

#include "library/areas/areas.h"
#include "library/areas/headings.h"
#include "library/areas/proposals.h"
#include "library/areas/remembered_areas.h"

namespace vellamor::library
{

namespace
{

struct SpecialtiesArgs {
    std::optional<std::string> query;
};
RECORD(SpecialtiesArgs, query)

}

void register_areas(Router& router, const std::function<void()>& search_now)
{
    const auto add_change = [&]<class View, class Change>(std::string name,
                                                          View (*change)(AppContext&, const Change&)) {
        router.add(std::move(name), [=](AppContext& context, const Change& args) {
            View view = change(context, args);
            search_now();
            return view;
        });
    };
    router.add("library.specialties", [](AppContext&, const SpecialtiesArgs& args) {
        return search_specialties(args.query.value_or(""));
    });
    router.add("library.area_lookup", look_up_area);
    router.add("library.focus_areas", [remembered = std::make_shared<RememberedAreas>()](
                                          AppContext& context) { return remembered->state(context); });
    add_change("library.focus_area_save", save_area);
    router.add("library.focus_area_delete", delete_area);
    router.add("library.occupation_set", set_occupation);
    router.add("library.onboarding_complete", complete_onboarding);
    router.add("library.dev_areas_reset", reset_areas);
    add_change("library.strategy_update", update_strategy);
    add_change("library.strategy_reset", reset_strategy);
    router.add("library.strategy_check", check_strategy);
    router.add("library.strategy_ai_availability", ai_availability);
    router.add("library.strategy_ai_prepare", prepare_proposal);
    router.add("library.strategy_ai_run", run_proposal);
    add_change("library.strategy_ai_accept", accept_proposal);
}

}
