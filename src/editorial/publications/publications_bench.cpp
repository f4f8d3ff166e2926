#include "core/bench.h"
#include "core/router.h"
#include "core/store/bare_database_fixture.h"
#include "domain/projects.h"
#include "domain/scripts.h"
#include "domain/summaries.h"
#include "editorial/publications/creation.h"
#include "editorial/publications/listing.h"
#include "editorial/publications/units.h"

#include <fmt/format.h>

namespace vellamor::editorial
{

namespace
{

constexpr int COUNT = 2'000;

const Bench listing("publications: a list of 2,000", [] {
    BenchData data;
    AppContext& context = data.context;
    const Project project = projects::default_project(context);
    context.database.write([&](Transaction& transaction) {
        for (int number = 0; number < COUNT; ++number) {
            Units units = default_units(PieceKind::THREAD);
            for (PublicationUnit& unit : units)
                unit.text =
                    fmt::format("Quien come menos de {} gramos de sal al día suele tener la tensión más "
                                "baja, y eso se nota sobre todo en las personas mayores.",
                                number);
            Script script;
            write_units(PieceKind::THREAD, script, units);
            script.title = fmt::format("Sal {}", number);
            scripts::add(context, transaction, script, "Creación");
            add_publication(context, transaction,
                            {.title = script.title,
                             .kind = PieceKind::THREAD,
                             .project_id = project.id,
                             .line_id = {},
                             .derived_from_piece_id = {},
                             .units = units,
                             .meta = {.platform = "x_thread"}},
                            "Creación");
        }
    });
    compare(
        "beside the summaries of as many scripts", [&] { list_publications(context); },
        [&] { store::script_summaries(context, {.key = {}, .value = {}, .limit = COUNT}); }, 2);
});

}

}
