#pragma once

#include "core/jobs/job_handle.h"
#include "domain/records/export_scans.h"
#include "domain/records/privacy.h"
#include "privacy/pictures/picture_reader.h"

// Every search of an exported video is a row, which tells what was searched, and whether to its end.
namespace vellamor::privacy
{

CHOICE(ExportScanState, RUNNING, DONE, SUPERSEDED, FAILED)

// What a film shows of a patient, known again by its fingerprint.
struct DatumInFilm {
    std::string fingerprint;
    PrivacyCategory category{};
    PrivacySeverity severity{};
    TimeRange range;
};
RECORD(DatumInFilm, fingerprint, category, severity, range)

struct ExportScanRow {
    // That of the job.
    std::string id;
    std::string piece_id;
    std::optional<std::string> export_id;
    std::optional<std::string> edl_id;
    std::optional<std::uint32_t> edl_revision;
    std::string file;
    bool draft = false;
    ExportScanState state{};
    std::uint32_t findings = 0;
    std::uint32_t critical = 0;
    std::uint32_t discounted_burned = 0;
    std::uint32_t frames = 0;
    std::uint32_t every_ms = 0;
    std::string started_at;
    std::optional<std::string> finished_at;
    std::optional<std::string> format;
    std::optional<std::uint32_t> frame_width;
    std::optional<std::uint32_t> frame_height;
    // All that was found, whatever later films show. Earlier versions of the program didn't always keep it.
    std::optional<std::vector<DatumInFilm>> shown;
};
RECORD(ExportScanRow, id, piece_id, export_id, edl_id, edl_revision, file, draft, state, findings, critical,
       discounted_burned, frames, every_ms, started_at, finished_at, format, frame_width, frame_height, shown)

// "16:9", or whatever else comes closest to the size.
std::string format_label(std::uint32_t width, std::uint32_t height);

ExportScanSummary scan_export(AppContext& context, PictureReader& reader, const Scanner& scanner,
                              const JobHandle& job, const ScanExportArgs& args);

// For the start: scans that ended with the program have not read their video.
void close_interrupted_scans(Queries& database);

}
