#include "media/exports/methods.h"

#include "core/platform.h"
#include "core/store/store.h"
#include "domain/records/arguments.h"
#include "domain/records/pieces.h"
#include "media/edls/storage.h"
#include "media/exports/batches.h"
#include "media/exports/capabilities.h"
#include "media/exports/clearance.h"
#include "media/exports/companion_text.h"
#include "media/exports/export_run.h"

#include <future>

namespace vellamor::media
{

namespace
{

ExportClearance clearance_of_piece(AppContext& context, const PieceArg& args)
{
    const ContentPiece piece = store::get<ContentPiece>(context, args.piece_id);
    const auto edl = list_of_piece(context, piece.id);
    if (!edl)
        throw AppError::not_found("edición de la pieza");
    return export_clearance(context, piece, *edl);
}

}

void register_export_methods(AppContext& context, Router& router)
{
    context.with_stored_data([&context] { close_interrupted_exports(context); });
    context.jobs.add(EXPORT, run_export);
    // ffmpeg is asked while the program starts, and not again: the first view waits for the answer.
    platform::register_capabilities(
        context,
        [found = std::async(std::launch::async, export_capabilities).share()] { return found.get(); });

    router.add("media.capabilities", [](AppContext&) { return export_capabilities(); });
    router.add("media.export_clearance", clearance_of_piece);
    router.add("media.companion_text", [](AppContext& context, const PieceArg& args) {
        return companion_text(context, args.piece_id);
    });
    router.add("media.export", request_export);
    router.add("media.export_batch", request_batch);
}

}
