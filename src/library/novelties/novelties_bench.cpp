#include "core/bench.h"
#include "core/store/bare_database_fixture.h"
#include "core/store/store.h"
#include "domain/methods.h"
#include "domain/records/sources.h"
#include "library/areas/areas.h"
#include "library/component.h"
#include "library/novelties/listing.h"

#include <fmt/format.h>

namespace vellamor::library
{

namespace
{

constexpr int FINDS = 10'000;

struct Find {
    std::string strategy_id;
    std::string source_id;
    std::string focus_area_id;
    std::string provider;
    std::string purpose;
    int position = 0;
    std::string first_seen_at = "2026-05-01T08:00:00Z";
    std::string last_seen_at = "2026-05-02T08:00:00Z";
};
RECORD(Find, strategy_id, source_id, focus_area_id, provider, purpose, position, first_seen_at, last_seen_at)

// Each search has found its share of works, whose titles have most of their words in common.
void fill(AppContext& context)
{
    save_area(context, {.id = {}, .label = "ictus", .keywords = {"ictus"}, .include_guidelines = true});
    const std::vector<StrategyView> searches = areas_state(context).areas.at(0).strategies;
    context.database.write([&](Transaction& transaction) {
        for (int number = 0; number < FINDS; ++number) {
            const SearchStrategy& search = searches[number % searches.size()].strategy;
            const SourceRecord source{
                .id = fmt::format("s{}", number),
                .title =
                    fmt::format("Ictus y presión arterial en mayores de {} años que viven solos", number),
                .authors = {{.family = "Ruiz", .given = "Ana"}, {.family = "Sanz", .given = "Luis"}},
                .doi = fmt::format("10.1000/{}", number),
                .abstract_text = std::string(1500, 'a')};
            store::save(context, transaction, source);
            transaction.insert("novelty_hits", Find{.strategy_id = search.id,
                                                    .source_id = source.id,
                                                    .focus_area_id = search.focus_area_id,
                                                    .provider = search.provider,
                                                    .purpose = std::string(to_text(search.purpose)),
                                                    .position = number});
        }
    });
}

const Bench listing("novelties: 10,000 finds in their order, beside store.sources", [] {
    BenchData data;
    Router router;
    register_domain(data.context, router);
    register_component(data.context, router);
    fill(data.context);
    compare(
        "the list of novelties",
        [&] { router.dispatch(data.context, "library.novelties", parse_json("{}")); },
        [&] { router.dispatch(data.context, "store.sources", parse_json(R"({"limit":10000})")); }, 3);
});

}

}
