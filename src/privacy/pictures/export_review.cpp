#include "privacy/pictures/export_review.h"

#include "core/jobs/jobs.h"
#include "core/store/store.h"
#include "domain/records/exports.h"
#include "domain/shown_data.h"
#include "privacy/findings.h"
#include "privacy/pictures/scan_jobs.h"
#include "privacy/resolution_memory.h"

#include <set>

namespace vellamor::privacy
{

namespace
{

struct SeenInRow {
    std::string finding_id;
    std::optional<std::string> scan_id;
    std::optional<std::string> format;
    std::optional<std::uint32_t> frame_width;
    std::optional<std::uint32_t> frame_height;
};
RECORD(SeenInRow, finding_id, scan_id, format, frame_width, frame_height)

std::vector<ExportReviewFinding> reviewed_findings(Queries& database, const std::string& piece_id,
                                                   const std::vector<ExportScanRow>& scans)
{
    const ScanSubject subject = export_subject(piece_id);
    std::map<std::string, SeenInRow> seen_in;
    for (auto& row :
         database.query<SeenInRow>("SELECT finding_id, scan_id, format, frame_width, frame_height "
                                   "FROM privacy_finding_meta WHERE subject_type = ? AND "
                                   "subject_id = ?",
                                   subject.type, subject.id))
        seen_in.emplace(row.finding_id, std::move(row));
    std::vector<ExportReviewFinding> reviewed;
    for (PrivacyFinding& finding : list_findings(database, {subject.type, subject.id})) {
        const SeenInRow& seen = seen_in[finding.id];
        ExportReviewFinding item{.finding = std::move(finding),
                                 .scan_id = seen.scan_id,
                                 .format = seen.format,
                                 .frame_width = seen.frame_width,
                                 .frame_height = seen.frame_height};
        if (const auto scan = std::ranges::find(scans, seen.scan_id, &ExportScanRow::id);
            scan != scans.end()) {
            item.edl_revision = scan->edl_revision;
            item.file = scan->file;
            item.draft = scan->draft;
        }
        reviewed.push_back(std::move(item));
    }
    // By format, and in the order of the video.
    std::ranges::sort(reviewed, {}, [](const ExportReviewFinding& item) {
        const auto* const place = std::get_if<FrameLocation>(&item.finding.location);
        return std::tuple(item.format, place ? place->range.start_ns : 0, item.finding.id);
    });
    return reviewed;
}

// The last search that has read a film whole. A file that was made anew under the same name is another film.
const ExportScanRow* search_of(const ExportJob& exported, const std::vector<ExportScanRow>& scans)
{
    const auto scan = std::ranges::find_if(scans, [&](const ExportScanRow& scan) {
        return scan.shown && (scan.export_id == exported.id ||
                              (scan.file == exported.output_file && scan.started_at >= exported.created_at));
    });
    return scan == scans.end() ? nullptr : &*scan;
}

std::vector<ExportedFilm> exported_films(Queries& database, const std::string& piece_id)
{
    const auto scans = database.query<ExportScanRow>(
        "SELECT * FROM privacy_export_scans WHERE piece_id = ? AND state IN ('DONE', 'SUPERSEDED') "
        "ORDER BY started_at DESC",
        piece_id);
    const ScanSubject subject = export_subject(piece_id);
    const auto may_be_seen = [&](const DatumInFilm& datum) {
        return datum.severity != PrivacySeverity::CRITICAL ||
               database
                   .query_first<int>("SELECT 1 FROM privacy_memory WHERE " + HOLDS_FOR +
                                         " AND scope NOT LIKE 'NOTICES%'",
                                     datum.fingerprint, subject.type + ":" + subject.id)
                   .has_value();
    };
    auto exports = store::list_by<ExportJob>(database, "piece_id", piece_id);
    std::ranges::sort(exports, std::greater(), [](const ExportJob& exported) { return exported.created_at; });
    std::vector<ExportedFilm> films;
    for (const ExportJob& exported : exports) {
        if (!exported.output_file)
            continue;
        ExportedFilm film = {.export_id = exported.id, .file = *exported.output_file};
        std::error_code unreachable;
        if (!std::filesystem::is_regular_file(film.file, unreachable)) {
            film.privacy = FilmPrivacy::GONE;
        } else if (const ExportScanRow* const scan = search_of(exported, scans)) {
            film.shown = *scan->shown;
            std::erase_if(film.shown, may_be_seen);
            film.privacy = film.shown.empty() ? FilmPrivacy::CLEAN : FilmPrivacy::SHOWS_DATA;
        } else {
            film.privacy = FilmPrivacy::UNREAD;
        }
        films.push_back(std::move(film));
    }
    return films;
}

std::vector<UnreadExport> unread_exports(Queries& database, const std::string& piece_id,
                                         const std::vector<ExportedFilm>& films)
{
    std::vector<UnreadExport> unread;
    std::set<std::string> files;
    for (const ExportedFilm& film : films) {
        if (film.privacy != FilmPrivacy::UNREAD || !files.insert(film.file).second)
            continue;
        std::optional<Job> last;
        for (const std::string& subject : {film.export_id, film.file})
            for (Job& job : jobs::list(database, {.subject = fmt::format("export:{}:{}", piece_id, subject)}))
                if (job.kind == SCAN_EXPORT.name && (!last || last->created_at < job.created_at))
                    last = std::move(job);
        unread.push_back({film.file, std::move(last)});
    }
    return unread;
}

}

ExportPrivacyReview export_review(AppContext& context, const std::string& piece_id)
{
    constexpr std::int64_t MOST_JOBS = 500;
    const auto scans = context.database.query<ExportScanRow>(
        "SELECT * FROM privacy_export_scans WHERE piece_id = ? ORDER BY started_at DESC LIMIT 50", piece_id);
    ExportPrivacyReview review{.piece_id = piece_id,
                               .findings = reviewed_findings(context, piece_id, scans),
                               .films = exported_films(context, piece_id)};
    review.unread = unread_exports(context, piece_id, review.films);
    for (const ShownDatum& datum : shown_data(context, piece_id).data) {
        const auto item = std::ranges::find(review.findings, datum.finding_id,
                                            [](const auto& item) { return item.finding.id; });
        if (item == review.findings.end() || is_settled(item->finding) || !datum.is_open())
            continue;
        ++review.pending;
        review.critical_pending += item->finding.severity == PrivacySeverity::CRITICAL;
    }
    for (const ExportScanRow& scan : scans)
        if (scan.state == ExportScanState::DONE &&
            std::ranges::find(review.last_scans, scan.format, &ExportScanRow::format) ==
                review.last_scans.end())
            review.last_scans.push_back(scan);
    if (!review.last_scans.empty())
        review.last_scan = review.last_scans.front();
    const std::string subject = fmt::format("export:{}:", piece_id);
    review.scanning = std::ranges::any_of(
        jobs::list(context, {.only_active = true, .limit = MOST_JOBS}), [&](const Job& job) {
            return job.kind == SCAN_EXPORT.name && job.subject && job.subject->starts_with(subject);
        });
    return review;
}

}
