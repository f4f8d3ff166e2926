#include "slides/exports/methods.h"

#include "core/platform.h"
#include "core/store/store.h"
#include "slides/exports/clearance.h"
#include "slides/exports/exports.h"

namespace vellamor::slides
{

void register_exports(AppContext& context, Router& router, const std::shared_ptr<Uploads>& uploads)
{
    settle_unfinished_exports(context);
    platform::register_capabilities(context, [&context] { return export_capabilities(context); });

    const auto batches = std::make_shared<DeckExports>();
    router.add("slides.export_clearance", [](AppContext& context, const IdArg& args) {
        return clearance_of(context, store::get<Deck>(context, args.id));
    });
    router.add("slides.export_begin", [batches](AppContext& context, const ExportBeginArgs& args) {
        return begin_export(context, *batches, args);
    });
    router.add("slides.export_file_begin", [=](AppContext&, const ExportFileBeginArgs& args) {
        return begin_export_file(*batches, *uploads, args);
    });
    router.add("slides.export_file_commit", [=](AppContext&, const UploadCommitArgs& args) {
        return receive_export_file(*batches, *uploads->finish(args));
    });
    router.add("slides.export_finish", [batches](AppContext& context, const ExportFinishArgs& args) {
        return finish_export(context, *batches, args);
    });
    router.add("slides.exports", exports_of_deck);
}

}
