#include "privacy/methods.h"

#include "domain/records/arguments.h"
#include "domain/shown_data.h"
#include "privacy/decisions.h"
#include "privacy/diagnostics.h"
#include "privacy/findings.h"
#include "privacy/pictures/export_review.h"
#include "privacy/pictures/export_scans.h"
#include "privacy/pictures/mask_proposals.h"
#include "privacy/pictures/scan_jobs.h"
#include "privacy/storage.h"

namespace vellamor::privacy
{

void register_methods(AppContext& context, Router& router, const std::shared_ptr<TextSearch>& search,
                      const std::shared_ptr<ResolutionMemory>& memory,
                      const std::shared_ptr<PictureReader>& reader,
                      const std::shared_ptr<const Scanner>& scanner)
{
    context.jobs.add(SCAN_EXPORT, [reader, scanner](AppContext& context, const JobHandle& job,
                                                    const ScanExportArgs& args) {
        return scan_export(context, *reader, *scanner, job, args);
    });
    context.jobs.add(SCAN_FRAMES, [reader, scanner](AppContext& context, const JobHandle& job,
                                                    const ScanFramesArgs& args) {
        return scan_frames(context, *reader, *scanner, job, args);
    });
    router.add("privacy.scan_export_start", start_export_scan);
    router.add("privacy.scan_frames_start", start_frames_scan);

    router.add("privacy.scan_text",
               [search](AppContext&, const ScanTextArgs& args) { return search->scan(args); });
    router.add("privacy.findings",
               [](AppContext& context, const FindingsArgs& args) { return list_findings(context, args); });
    router.add("privacy.finding_resolve", [memory](AppContext& context, const FindingResolveArgs& args) {
        return resolve_finding(context, *memory, args);
    });
    router.add("privacy.findings_resolve", [memory](AppContext& context, const FindingsResolveArgs& args) {
        return resolve_findings(context, *memory, args);
    });
    router.add("privacy.export_review", [](AppContext& context, const PieceArg& args) {
        return export_review(context, args.piece_id);
    });
    router.add("privacy.shown_data",
               [](AppContext& context, const PieceArg& args) { return shown_data(context, args.piece_id); });
    router.add("privacy.frame_track",
               [](AppContext& context, const IdArg& args) { return frame_track(context, args.id); });
    router.add("privacy.mask_proposals",
               [](AppContext& context, const SubjectArgs& args) { return mask_proposals(context, args); });
    router.add("privacy.diagnostics",
               [scanner](AppContext& context) { return diagnostics(context, *scanner); });
    router.add("privacy.diagnostics_save",
               [scanner](AppContext& context) { return save_diagnostics(context, *scanner); });
    router.add("privacy.storage_report", storage_report);
    router.add("privacy.cache_clear", clear_cache);
}

}
