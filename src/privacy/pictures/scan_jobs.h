#pragma once

#include "core/context.h"
#include "core/jobs/job_handle.h"
#include "core/records/jobs.h"
#include "domain/records/export_scans.h"
#include "domain/shown_data.h"
#include "privacy/pictures/picture_reader.h"
#include "privacy/scanner.h"

// Searches what is seen in videos for personal data: in those that were exported, and in recordings.
namespace vellamor::privacy
{

struct ScanFramesArgs {
    std::string session_id;
    std::string track_id;
    std::optional<std::uint32_t> every_ms;
};
RECORD(ScanFramesArgs, session_id, track_id, every_ms)

inline constexpr JobKind<ScanFramesArgs, ExportScanSummary> SCAN_FRAMES = {PICTURE_SEARCH, JobClass::HEAVY};

// What their findings belong to.
ScanSubject export_subject(const std::string& piece_id);
ScanSubject session_subject(const std::string& session_id);

ExportScanSummary scan_frames(AppContext& context, PictureReader& reader, const Scanner& scanner,
                              const JobHandle& job, const ScanFramesArgs& args);
Job start_export_scan(AppContext& context, const ScanExportArgs& asked);
Job start_frames_scan(AppContext& context, const ScanFramesArgs& args);

}
