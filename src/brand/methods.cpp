#include "brand/methods.h"

#include "brand/imports.h"
#include "brand/kit/derivation.h"
#include "brand/kit/proposals.h"
#include "brand/sheets/sheets.h"
#include "brand/video/frame.h"

namespace vellamor::brand
{

namespace
{

struct SeedArg {
    std::string seed;
};
RECORD(SeedArg, seed)

}

void register_methods(Router& router, const std::shared_ptr<BrandChanges>& changes,
                      const std::shared_ptr<Uploads>& uploads)
{
    router.add("brand.get", brand_state);
    router.add("brand.save", [changes](AppContext& context, const SaveArgs& args) {
        return save(context, *changes, args);
    });
    router.add("brand.undo", [changes](AppContext& context) { return undo(context, *changes); });
    router.add("brand.restore", [changes](AppContext& context, const VersionArg& args) {
        return restore(context, *changes, args);
    });
    router.add("brand.history", history);
    router.add("brand.derive",
               [](AppContext& context, const KitArg& args) { return derive(context, args.kit); });
    router.add("brand.proposals",
               [](AppContext&, const SeedArg& args) { return propose_palettes(args.seed); });
    router.add("brand.video_frame", video_frame);

    register_uploads(router, "brand", uploads);
    router.add("brand.font_begin",
               [uploads](AppContext&, const ImportBeginArgs& args) { return begin_font(*uploads, args); });
    router.add("brand.font_commit", [changes, uploads](AppContext& context, const UploadCommitArgs& args) {
        return import_font(context, *changes, *uploads->finish(args));
    });
    router.add("brand.font_delete", [changes](AppContext& context, const IdArg& args) {
        return delete_font(context, *changes, args);
    });
    router.add("brand.logo_begin",
               [uploads](AppContext&, const ImportBeginArgs& args) { return begin_logo(*uploads, args); });
    router.add("brand.logo_commit", [changes, uploads](AppContext& context, const UploadCommitArgs& args) {
        return import_logo(context, *changes, *uploads->finish(args));
    });

    const auto sheets = std::make_shared<Sheets>();
    router.add("brand.sheet_begin", [sheets](AppContext& context, const SheetBeginArgs& args) {
        return begin_sheet(context, *sheets, args);
    });
    router.add("brand.sheet_file_begin", [sheets, uploads](AppContext&, const SheetFileBeginArgs& args) {
        return begin_sheet_file(*sheets, *uploads, args);
    });
    router.add("brand.sheet_file_commit", [sheets, uploads](AppContext&, const UploadCommitArgs& args) {
        return receive_sheet_file(*sheets, *uploads->finish(args));
    });
    router.add("brand.sheet_finish", [sheets](AppContext& context, const SheetFinishArgs& args) {
        return finish_sheet(context, *sheets, args);
    });
    router.add("brand.sheet_latest", latest_sheet);
}

}
