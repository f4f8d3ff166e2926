#include "evidence/demo.h"

#include "core/development.h"
#include "core/id.h"
#include "core/store/store.h"
#include "core/time.h"
#include "domain/projects.h"
#include "domain/records/pieces.h"
#include "domain/records/scripts.h"

namespace vellamor::evidence
{

DemoSeed seed_demo(AppContext& context)
{
    require_development(context);
    const std::string project = projects::default_project(context).id;
    const std::string now = now_rfc3339();
    const auto block = [](ScriptBlockKind kind, std::string text) {
        return ScriptBlock{.id = new_id(), .kind = kind, .text = std::move(text)};
    };
    const Scene scene = {
        .id = new_id(),
        .title = "Escena 1",
        .blocks = {block(ScriptBlockKind::HOOK, "Hola, hoy hablamos de salud móvil tras un ictus."),
                   block(ScriptBlockKind::EXPLANATION,
                         "A los 12 meses, la presión arterial sistólica bajó 2,8 mm Hg más en el grupo de "
                         "intervención. El ensayo incluyó a 1.299 pacientes con ictus.")},
        .estimated_seconds = 20};
    const Script script = {.id = new_id(),
                           .project_id = project,
                           .title = "Salud móvil tras el ictus (guion ficticio de prueba)",
                           .scenes = {scene},
                           .version = 1,
                           .estimated_seconds = 20,
                           .word_count = 34,
                           .created_at = now,
                           .updated_at = now};
    const ContentPiece piece = {.id = new_id(),
                                .project_id = project,
                                .kind = PieceKind::POST_LINKEDIN,
                                .title = "Post: salud móvil tras el ictus (ficticio)",
                                .status = WorkflowStatus::REVIEW,
                                .review_status = ReviewStatus::NO_EVALUADO,
                                .script_id = script.id,
                                .created_at = now,
                                .updated_at = now};
    context.database.write([&](Transaction& transaction) {
        store::save(context, transaction, script);
        store::save(context, transaction, piece);
    });
    return {script.id, piece.id};
}

}
