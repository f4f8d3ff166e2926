#pragma once

#include "core/records/arguments.h"
#include "core/records/jobs.h"
#include "domain/records/privacy.h"
#include "privacy/pictures/export_scans.h"

namespace vellamor::privacy
{

// A finding, and the scan that saw it last.
struct ExportReviewFinding {
    PrivacyFinding finding;
    std::optional<std::string> scan_id;
    std::optional<std::uint32_t> edl_revision;
    std::optional<std::string> file;
    bool draft = false;
    std::optional<std::string> format;
    std::optional<std::uint32_t> frame_width;
    std::optional<std::uint32_t> frame_height;
};
RECORD(ExportReviewFinding, finding, scan_id, edl_revision, file, draft, format, frame_width, frame_height)

// A video that nobody may take for clean, since no scan has read all of it.
struct UnreadExport {
    std::string file;
    // Its last scan, if one was ever asked for.
    std::optional<Job> job;
};
RECORD(UnreadExport, file, job)

// A mask that was made since then hides nothing in a film that was there before.
CHOICE(FilmPrivacy, GONE, UNREAD, SHOWS_DATA, CLEAN)

struct ExportedFilm {
    std::string export_id;
    std::string file;
    FilmPrivacy privacy{};
    // What nobody has settled of that which no film may show.
    std::vector<DatumInFilm> shown;
};
RECORD(ExportedFilm, export_id, file, privacy, shown)

struct ExportPrivacyReview {
    std::string piece_id;
    bool scanning = false;
    std::optional<ExportScanRow> last_scan;
    // One for each format.
    std::vector<ExportScanRow> last_scans;
    std::vector<ExportReviewFinding> findings;
    std::uint32_t pending = 0;
    std::uint32_t critical_pending = 0;
    std::vector<UnreadExport> unread;
    // All that were ever exported, the newest first.
    std::vector<ExportedFilm> films;
};
RECORD(ExportPrivacyReview, piece_id, scanning, last_scan, last_scans, findings, pending, critical_pending,
       unread, films)

// What the scans of a piece's exports have found, and what is still to be decided about it.
ExportPrivacyReview export_review(AppContext& context, const std::string& piece_id);

}
