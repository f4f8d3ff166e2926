#include "core/bench.h"
#include "core/store/bare_database_fixture.h"
#include "domain/services/bibliography_fixture.h"
#include "library/areas/areas.h"
#include "library/areas/headings.h"
#include "library/areas/methods.h"

#include <fmt/format.h>

namespace vellamor::library
{

namespace
{

// As many areas as there can be, each with two headings of the usual length, and four searches that have run.
void fill(AppContext& context)
{
    const auto bibliography = std::make_shared<FixedBibliography>();
    context.services.provide<Bibliography>(bibliography);
    for (int number = 0; number < 30; ++number) {
        const std::string label = fmt::format("Insuficiencia cardiaca {}", number);
        const std::pair<std::string, std::string> headings[] = {
            {fmt::format("D{}", 1000 + number), fmt::format("Heart Failure {}", number)},
            {fmt::format("D{}", 2000 + number), fmt::format("Pulmonary Disease, Chronic {}", number)}};
        bibliography->thesaurus[label] = {headings[0], headings[1]};
        look_up_area(context, {.label = label, .search_term = {}});
        save_area(context, {.id = {},
                            .label = label,
                            .kind = {},
                            .mesh_uis = {headings[0].first, headings[1].first},
                            .keywords = {"fracción de eyección", "diuréticos"},
                            .include_guidelines = true,
                            .audience = {},
                            .search_term = {}});
    }
    context.database.execute("INSERT INTO novelty_strategy_state(strategy_id, last_success_at, last_total) "
                             "SELECT id, updated_at, 12 FROM search_strategies");
}

const Bench areas("areas: 30 areas with 120 strategies, beside the same rows through bare sqlite3", [] {
    BenchData data;
    fill(data.context);
    std::vector<std::unique_ptr<BareStatement>> rows;
    for (const char* table : {"identities", "brand_profiles", "search_strategies", "novelty_strategy_state",
                              "library_mesh_descriptors", "library_focus_area_meta"})
        rows.push_back(
            std::make_unique<BareStatement>(data.bare.get(), fmt::format("SELECT * FROM {}", table)));
    Router router;
    register_areas(router);
    compare(
        "focus_areas", [&] { router.dispatch(data.context, "library.focus_areas", {}); },
        [&] {
            for (const auto& statement : rows)
                statement->run();
        },
        3, 50);
});

}

}
