#include "media/exports/requests.h"

#include "core/json.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "domain/records/kinds.h"
#include "domain/records/pieces.h"
#include "domain/subtitle_script/visual_style.h"
#include "media/edls/cards.h"
#include "media/edls/imported_films.h"
#include "media/edls/validation.h"
#include "media/exports/clearance.h"
#include "media/exports/export_run.h"
#include "media/formats.h"

#include <fmt/format.h>

namespace vellamor::media
{

AskedPiece piece_as_asked(AppContext& context, const std::string& edl_id)
{
    return context.database.write([&](Transaction& transaction) {
        const auto edl = store::get<EditDecisionList>(transaction, edl_id);
        return AskedPiece{.revision = edl.revision,
                          .version = store::keep_replaced(transaction, store::kind_of<EditDecisionList>(),
                                                          edl_id, "Exportación"),
                          .visual = subtitle_script::author_style(transaction).visual};
    });
}

bool shows_the_same(const EditDecisionList& one, const EditDecisionList& other)
{
    return to_json(one.tracks) == to_json(other.tracks) && one.aspect == other.aspect &&
           one.burn_subtitles == other.burn_subtitles;
}

Exportable open_exportable(AppContext& context, const ExportRequest& request)
{
    const auto stored = store::get<EditDecisionList>(context, request.edl_id);
    auto edl =
        request.piece
            ? store::history_version<EditDecisionList>(context, to_text(EntityKind::EDL), request.edl_id,
                                                       static_cast<std::uint32_t>(request.piece->version))
            : stored;
    auto piece = store::get<ContentPiece>(context, edl.piece_id);
    // Lists were stored with other titles too.
    edl.title = piece.title;
    auto media = open_session_media(context, edl.session_id);
    check_list(edl, media.session);
    require_picture(edl);
    auto clearance = export_clearance(context, piece, edl);
    // The review judges the list that is stored, which may be another one by now.
    if (!request.piece && store::get<EditDecisionList>(context, edl.id).revision != edl.revision)
        return open_exportable(context, request);
    // What has changed since it was asked for ends as a draft.
    const bool is_final = request.final_export && (!request.piece || shows_the_same(stored, edl));
    require_clearance(context, piece, clearance, is_final);
    return {std::move(edl), std::move(piece), std::move(media), std::move(clearance)};
}

Job request_export(AppContext& context, const ExportRequest& wanted)
{
    look_at_films(context, store::get<EditDecisionList>(context, wanted.edl_id).session_id);
    ExportRequest request = wanted;
    if (!request.piece)
        request.piece = piece_as_asked(context, request.edl_id);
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
        "SELECT coalesce((SELECT max(data ->> 'edl_revision') FROM export_jobs WHERE piece_id = ? AND "
        "data ->> 'job_id' = jobs.id), payload -> 'piece' ->> 'revision') FROM jobs WHERE id = ?",
        asked.piece.id, job.id);
    if (revision && *revision < asked.edl.revision)
        throw AppError::conflict("Se está exportando todavía una versión anterior de esta pieza.")
            .with_recovery("Espera a que termine, o cancélala, y vuelve a exportar.");
    return job;
}

}
