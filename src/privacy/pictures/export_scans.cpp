#include "privacy/pictures/export_scans.h"

#include "core/audit.h"
#include "core/process/picture_stream.h"
#include "core/process/probed_file.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/kinds.h"
#include "privacy/findings.h"
#include "privacy/pictures/burned_texts.h"
#include "privacy/pictures/picture_scan.h"
#include "privacy/pictures/scan_jobs.h"

#include <spdlog/spdlog.h>

#include <cmath>
#include <numeric>

namespace vellamor::privacy
{

namespace
{

constexpr std::string_view SCANS = "privacy_export_scans";

// What was read of a video, before anything of it is kept.
struct SearchedVideo {
    std::vector<ScannedFinding> findings;
    std::uint32_t discounted = 0;
    std::uint32_t pictures = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};

// In milliseconds, for the progress only.
std::optional<double> length_of(const std::filesystem::path& file, const std::stop_token& stop)
{
    const auto seconds = text::to_number<double>(probe_file(file, stop).format.duration);
    return seconds && *seconds > 0 ? std::optional(*seconds * 1000) : std::nullopt;
}

SearchedVideo search(AppContext& context, PictureReader& reader, const Scanner& scanner, const JobHandle& job,
                     const ScanExportArgs& args, const ExportScanRow& row)
{
    const auto total_ms = length_of(row.file, job.token);
    const std::int64_t interval_ns = std::int64_t{row.every_ms} * 1'000'000;
    const BurnedTexts burned(context, scanner, args);
    SearchedVideo video;
    const auto is_discounted = [&](std::int64_t at_ns, std::string_view data) {
        const bool is_burned = burned.hold(at_ns, interval_ns, data);
        video.discounted += is_burned;
        return is_burned;
    };
    PictureScan scan(reader, scanner,
                     {.subject = export_subject(row.piece_id),
                      .track_id = "export",
                      .every_ms = row.every_ms,
                      .is_discounted = is_discounted},
                     job.token);
    // Each picture is the last one that was shown up to its time; there is always one.
    PictureStream pictures(
        {.input = file_input_args(row.file),
         .filter = fmt::format("fps=1000/{}:round=up:start_time=0", look_every_ms(row.every_ms)),
         .gives_way = true});
    std::int64_t at_ns = 0;
    for (; auto picture = pictures.next(job.token);
         at_ns += std::int64_t{look_every_ms(row.every_ms)} * 1'000'000) {
        video.width = static_cast<std::uint32_t>(picture->width);
        video.height = static_cast<std::uint32_t>(picture->height);
        job.progress(total_ms ? std::optional(std::min(static_cast<double>(at_ns) / 1e6 / *total_ms, 0.999))
                              : std::nullopt,
                     "Leyendo el texto de la imagen");
        scan.add(at_ns, *std::move(picture));
    }
    video.pictures = scan.pictures();
    if (video.pictures == 0)
        throw AppError(ErrorCode::INTEGRITY, "El vídeo no contiene ninguna imagen.");
    video.findings = scan.findings();
    return video;
}

// A later version of the edit was searched already, in the same format.
bool is_superseded(Transaction& transaction, const ExportScanRow& row)
{
    return row.edl_id && row.edl_revision &&
           transaction
               .query_first<std::string>(
                   "SELECT id FROM privacy_export_scans WHERE piece_id = ? AND edl_id = ? "
                   "AND state = 'DONE' AND edl_revision > ? AND format = ?",
                   row.piece_id, row.edl_id, row.edl_revision, row.format)
               .has_value();
}

void keep(AppContext& context, Transaction& transaction, const SearchedVideo& video, ExportScanRow& row)
{
    row.format = format_label(video.width, video.height);
    row.frame_width = video.width;
    row.frame_height = video.height;
    row.frames = video.pictures;
    row.discounted_burned = video.discounted;
    row.findings = static_cast<std::uint32_t>(video.findings.size());
    row.finished_at = now_rfc3339();
    row.state = is_superseded(transaction, row) ? ExportScanState::SUPERSEDED : ExportScanState::DONE;
    if (row.state == ExportScanState::DONE) {
        const auto kept = replace_findings(
            context, transaction, export_subject(row.piece_id),
            ExportFindings{{row.id, *row.format, *row.frame_width, *row.frame_height}}, video.findings);
        row.critical = count_critical_pending(kept);
    }
    transaction.insert_or_update(SCANS, row);
    if (row.critical > 0)
        audit::record(transaction, {.kind = AuditKind::PRIVACY_BLOCKED,
                                    .subject = "piece:" + row.piece_id,
                                    .detail = {{"origin", "ocr_export"},
                                               {"critical_pending", row.critical},
                                               {"findings", row.findings}}});
}

}

std::string format_label(std::uint32_t width, std::uint32_t height)
{
    static constexpr std::pair<int, int> USUAL[] = {{16, 9}, {9, 16}, {1, 1},  {4, 5}, {5, 4},
                                                    {4, 3},  {3, 4},  {21, 9}, {2, 3}};
    const double ratio = std::max(width, 1U) / static_cast<double>(std::max(height, 1U));
    for (const auto& [across, down] : USUAL)
        if (std::abs(ratio * down / across - 1) < 0.01)
            return fmt::format("{}:{}", across, down);
    const std::uint32_t divisor = std::gcd(width, height);
    return fmt::format("{}:{}", width / divisor, height / divisor);
}

ExportScanSummary scan_export(AppContext& context, PictureReader& reader, const Scanner& scanner,
                              const JobHandle& job, const ScanExportArgs& args)
{
    const auto file = context.folders.authorize_path(args.file);
    if (!std::filesystem::is_regular_file(file))
        throw AppError::not_found("archivo exportado");
    ExportScanRow row{.id = job.id,
                      .piece_id = args.piece_id,
                      .export_id = args.export_id,
                      .edl_id = args.edl_id,
                      .edl_revision = args.edl_revision,
                      .file = text::valid_utf8(file.native()),
                      .draft = args.draft.value_or(false),
                      .state = ExportScanState::RUNNING,
                      .every_ms = effective_interval_ms(args.every_ms),
                      .started_at = now_rfc3339()};
    context.database.insert_or_update(SCANS, row);
    try {
        const SearchedVideo video = search(context, reader, scanner, job, args, row);
        job.check_cancelled();
        context.database.write([&](Transaction& transaction) { keep(context, transaction, video, row); });
    } catch (...) {
        context.database.execute(
            "UPDATE privacy_export_scans SET state = 'FAILED', finished_at = ? WHERE id = ?", now_rfc3339(),
            row.id);
        throw;
    }
    const bool is_superseded = row.state == ExportScanState::SUPERSEDED;
    return {.findings = is_superseded ? 0 : row.findings,
            .critical = row.critical,
            .frames_analyzed = row.frames,
            .every_ms = row.every_ms,
            .discounted_burned = row.discounted_burned,
            .superseded = is_superseded,
            .note = std::string(SAMPLING_NOTICE)};
}

void close_interrupted_scans(Queries& database)
{
    database.execute(
        "UPDATE privacy_export_scans SET state = 'FAILED', finished_at = ? WHERE state = 'RUNNING'",
        now_rfc3339());
}

}
