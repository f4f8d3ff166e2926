#include "core/bench.h"
#include "core/store/bare_database_fixture.h"
#include "core/store/store.h"
#include "core/time.h"
#include "domain/methods.h"
#include "domain/records/lines.h"
#include "domain/records/sources.h"
#include "library/component.h"
#include "library/ideas/inbox.h"

#include <fmt/format.h>

namespace vellamor::library
{

namespace
{

constexpr int IDEAS = 5000;

// Each cites a work of its own, and every tenth was decided on.
void fill(AppContext& context)
{
    const std::string now = now_rfc3339();
    context.database.write([&](Transaction& transaction) {
        for (int number = 0; number < 10; ++number)
            store::save(context, transaction,
                        EditorialLine{.id = fmt::format("l{}", number),
                                      .name = fmt::format("Línea {}", number),
                                      .keywords = {"ictus", "sal", "presión arterial", "ejercicio"}});
        for (int number = 0; number < IDEAS; ++number) {
            const std::string title =
                fmt::format("Ictus y presión arterial en mayores de {} años que viven solos", number);
            store::save(context, transaction,
                        SourceRecord{.id = fmt::format("s{}", number),
                                     .title = title,
                                     .doi = fmt::format("10.1000/{}", number),
                                     .abstract_text = std::string(1500, 'a')});
            store::save(context, transaction,
                        Idea{.id = fmt::format("i{}", number),
                             .line_id = fmt::format("l{}", number % 10),
                             .title = title,
                             .summary =
                                 "Ruiz et al. · Revista Ejemplo · 2026. Solo se han consultado título y "
                                 "resumen; la lectura completa no se ha realizado.",
                             .origin = IdeaOrigin::PUBMED_QUERY,
                             .origin_date = now,
                             .rationale = "Resultado de tu ecuación PubMed «ictus» en la línea «Línea 1».",
                             .source_ids = {fmt::format("s{}", number)},
                             .priority = 3,
                             .created_at = now,
                             .updated_at = now});
        }
    });
    for (int number = 0; number < IDEAS; number += 10)
        decide_idea(context, {.id = fmt::format("i{}", number),
                              .decision = number % 20 == 0 ? IdeaDecision::ACCEPT : IdeaDecision::DISCARD});
}

const Bench ranking("ideas: 5,000 in their order with 500 decisions, beside store.ideas", [] {
    BenchData data;
    Router router;
    register_domain(data.context, router);
    register_component(data.context, router);
    fill(data.context);
    compare(
        "the ranked list", [&] { router.dispatch(data.context, "library.ideas", parse_json("{}")); },
        [&] { router.dispatch(data.context, "store.ideas", parse_json(R"({"limit":5000})")); }, 3);
});

}

}
