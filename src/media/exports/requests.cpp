#include "media/exports/requests.h"

#include "core/store/store.h"
#include "domain/records/pieces.h"
#include "media/edls/validation.h"
#include "media/exports/clearance.h"
#include "media/exports/export_run.h"
#include "media/formats.h"

#include <fmt/format.h>

namespace vellamor::media
{

Exportable open_exportable(AppContext& context, const ExportRequest& request)
{
    auto edl = store::get<EditDecisionList>(context, request.edl_id);
    auto piece = store::get<ContentPiece>(context, edl.piece_id);
    // Lists were stored with other titles too.
    edl.title = piece.title;
    auto media = open_session_media(context, edl.session_id);
    check_list(edl, media.session);
    auto clearance = export_clearance(context, piece, edl);
    // The review judges the list that is stored, which may be another one by now.
    if (store::get<EditDecisionList>(context, edl.id).revision != edl.revision)
        return open_exportable(context, request);
    require_clearance(context, piece, clearance, request.final_export);
    return {std::move(edl), std::move(piece), std::move(media), std::move(clearance)};
}

Job request_export(AppContext& context, const ExportRequest& request)
{
    const Exportable asked = open_exportable(context, request);
    if (request.output_dir)
        context.folders.authorize_path(*request.output_dir);
    const Format& format = format_of(request.settings.aspect);
    Job job =
        context.jobs.enqueue(EXPORT,
                             {.title = fmt::format("Exportar «{}» ({})", asked.edl.title, format.ratio()),
                              .project_id = asked.piece.project_id,
                              .subject = fmt::format("export:{}:{}:{}", asked.edl.id, format.name,
                                                     request.final_export ? "final" : "borrador")},
                             request);
    // One that runs already may show the piece as it was before the last changes.
    const auto revision = context.database.query_first<std::uint32_t>(
        "SELECT data ->> 'edl_revision' FROM export_jobs WHERE piece_id = ? AND data ->> 'job_id' = ?",
        asked.piece.id, job.id);
    if (revision && *revision < asked.edl.revision)
        throw AppError::conflict("Se está exportando todavía una versión anterior de esta pieza.")
            .with_recovery("Espera a que termine, o cancélala, y vuelve a exportar.");
    return job;
}

}
