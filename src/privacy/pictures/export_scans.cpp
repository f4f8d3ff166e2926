#include "privacy/pictures/export_scans.h"

#include "core/audit.h"
#include "core/process/picture_stream.h"
#include "core/process/probed_file.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/kinds.h"
#include "domain/timeline/reading.h"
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

// Each picture is the last one that was shown up to its time; there is always one.
void each_picture(const std::filesystem::path& file, const std::optional<TimeRange>& stretch,
                  std::uint32_t every_ms, const std::stop_token& stop,
                  const std::function<void(std::int64_t at_ns, GreyPicture picture)>& use)
{
    std::vector<std::string> input = file_input_args(file);
    if (stretch)
        input.insert(input.begin(),
                     {"-ss", fmt::format("{:.3f}", static_cast<double>(stretch->start_ns) / 1e9), "-t",
                      fmt::format("{:.3f}", static_cast<double>(stretch->end_ns - stretch->start_ns) / 1e9)});
    PictureStream pictures(
        {.input = std::move(input),
         .filter = fmt::format("fps=1000/{}:round=up:start_time=0,{}", every_ms, LIGHT_ONLY),
         .gives_way = true});
    for (std::int64_t at_ns = stretch ? stretch->start_ns : 0; auto picture = pictures.next(stop);
         at_ns += std::int64_t{every_ms} * 1'000'000)
        use(at_ns, *std::move(picture));
}

// What a search of the recording has missed, another at the same moments misses too. So this one looks
// halfway between them, and where something may show beside a mask: before it begins and after it has ended.
struct OtherMoments {
    std::vector<timeline::Stretch> stretches;
    std::vector<std::int64_t> beside_masks;

    OtherMoments(Queries& database, const ExportScanRow& row)
    {
        constexpr std::int64_t CLOSE_NS = 400'000'000;
        constexpr std::int64_t PICTURE_NS = 80'000'000;
        const auto edl = row.edl_id ? store::find<EditDecisionList>(database, *row.edl_id) : std::nullopt;
        if (!edl)
            return;
        stretches = timeline::stretches(*edl);
        std::vector<std::int64_t> moments;
        for (const auto& mask : timeline::items<MaskItem>(*edl)) {
            moments.push_back(mask.item.timeline.start_ns - PICTURE_NS);
            moments.push_back(mask.item.timeline.end_ns);
        }
        std::erase_if(moments, [&](std::int64_t at_ns) { return at_ns <= 0 || at_ns >= edl->duration_ns; });
        std::ranges::sort(moments);
        for (const std::int64_t at_ns : moments)
            if (beside_masks.empty() || at_ns > beside_masks.back() + CLOSE_NS)
                beside_masks.push_back(at_ns);
        // One reading in five more, so that nobody waits much longer.
        const auto most = static_cast<std::size_t>(edl->duration_ns / 5'000'000 / row.every_ms + 1);
        for (std::size_t at = 0; beside_masks.size() > most && at < most; ++at)
            beside_masks[at] = beside_masks[at * beside_masks.size() / most];
        beside_masks.resize(std::min(beside_masks.size(), most));
    }
};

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
    const OtherMoments moments(context, row);
    PictureScan scan(reader, scanner,
                     {.subject = export_subject(row.piece_id),
                      .track_id = "export",
                      .every_ms = row.every_ms,
                      .is_discounted = is_discounted,
                      .clock =
                          [&](std::int64_t at_ns) {
                              const auto recorded = timeline::session_time(moments.stretches, at_ns);
                              return recorded ? *recorded + interval_ns / 2 : at_ns;
                          },
                      .also_at = moments.beside_masks},
                     job.token);
    each_picture(
        row.file, {}, look_every_ms(row.every_ms), job.token, [&](std::int64_t at_ns, GreyPicture picture) {
            video.width = static_cast<std::uint32_t>(picture.width);
            video.height = static_cast<std::uint32_t>(picture.height);
            job.progress(total_ms
                             ? std::optional(std::min(static_cast<double>(at_ns) / 1e6 / *total_ms, 0.999))
                             : std::nullopt,
                         "Leyendo el texto de la imagen");
            scan.add(at_ns, std::move(picture));
        });
    if (scan.pictures() == 0)
        throw AppError(ErrorCode::INTEGRITY, "El vídeo no contiene ninguna imagen.");
    video.findings =
        scan.findings([&](const TimeRange& stretch, std::uint32_t often_ms, const PictureScan::Use& use) {
            job.progress(0.999, "Siguiendo lo que se mueve");
            each_picture(row.file, stretch, often_ms, job.token, use);
        });
    video.pictures = scan.pictures();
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
    row.shown.emplace();
    for (const ScannedFinding& found : video.findings)
        row.shown->push_back({found.fingerprint, found.finding.category, found.finding.severity,
                              std::get<FrameLocation>(found.finding.location).range});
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
