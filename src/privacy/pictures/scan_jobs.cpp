#include "privacy/pictures/scan_jobs.h"

#include "core/store/store.h"
#include "domain/records/exports.h"
#include "domain/services/session_pictures.h"
#include "privacy/findings.h"
#include "privacy/pictures/export_scans.h"
#include "privacy/pictures/picture_scan.h"

namespace vellamor::privacy
{

ExportScanSummary scan_frames(AppContext& context, PictureReader& reader, const Scanner& scanner,
                              const JobHandle& job, const ScanFramesArgs& args)
{
    const auto recording = context.services.find<SessionPictures>();
    if (!recording)
        throw AppError(ErrorCode::UNSUPPORTED,
                       "El procesado de vídeo no está disponible para extraer fotogramas.")
            .with_recovery("Analiza el archivo exportado o revisa la pista a mano.");
    const ScanSubject subject = session_subject(args.session_id);
    const std::uint32_t every_ms = effective_interval_ms(args.every_ms);
    PictureScan scan(reader, scanner, {.subject = subject, .track_id = args.track_id, .every_ms = every_ms},
                     job.token);
    recording->each(args.session_id, args.track_id, {}, look_every_ms(every_ms),
                    job.stretch(0, 0.9, "Leyendo el texto de la imagen"),
                    [&](std::int64_t at_ns, GreyPicture picture) { scan.add(at_ns, std::move(picture)); });
    const auto found =
        scan.findings([&](const TimeRange& stretch, std::uint32_t often_ms, const PictureScan::Use& use) {
            recording->each(args.session_id, args.track_id, stretch, often_ms,
                            job.stretch(0.9, 1, "Siguiendo lo que se mueve"), use);
        });
    job.check_cancelled();
    const auto kept = context.database.write([&](Transaction& transaction) {
        return replace_findings(context, transaction, subject, TrackFindings{args.track_id}, found);
    });
    return {.findings = static_cast<std::uint32_t>(kept.size()),
            .critical = count_critical_pending(kept),
            .frames_analyzed = scan.pictures(),
            .every_ms = every_ms,
            .note = std::string(SAMPLING_NOTICE)};
}

Job start_export_scan(AppContext& context, const ScanExportArgs& asked)
{
    context.folders.authorize_path(asked.file);
    ScanExportArgs args = asked;
    // Without its revision, an old film would pass for the newest.
    const auto exports = store::list_by<ExportJob>(context, "piece_id", args.piece_id);
    if (const auto exported = std::ranges::find(exports, args.file, &ExportJob::output_file);
        exported != exports.end() && !args.edl_id) {
        args.export_id = exported->id;
        args.edl_id = exported->edl_id;
        args.edl_revision = exported->edl_revision;
    }
    return context.jobs.enqueue(SCAN_EXPORT,
                                {.title = "Buscar datos personales en el vídeo exportado",
                                 .subject = fmt::format("export:{}:{}", args.piece_id, args.file)},
                                args);
}

Job start_frames_scan(AppContext& context, const ScanFramesArgs& args)
{
    return context.jobs.enqueue(SCAN_FRAMES,
                                {.title = "Buscar datos personales en la grabación de pantalla",
                                 .subject = picture_search_of(args.session_id, args.track_id)},
                                args);
}

ScanSubject export_subject(const std::string& piece_id)
{
    return {"export", piece_id};
}

ScanSubject session_subject(const std::string& session_id)
{
    return {"session_frames", session_id};
}

}
