#pragma once

#include "core/router.h"
#include "domain/records/export_scans.h"
#include "privacy/pictures/picture_reader.h"

// Searches what is seen in videos for personal data: in those that were exported, and in recordings.
namespace vellamor::privacy
{

struct ScanFramesArgs {
    std::string session_id;
    std::string track_id;
    std::optional<std::uint32_t> every_ms;
};
RECORD(ScanFramesArgs, session_id, track_id, every_ms)

inline constexpr JobKind<ScanFramesArgs, ExportScanSummary> SCAN_FRAMES = {"privacy.scan_frames",
                                                                           JobClass::HEAVY};

// What their findings belong to.
ScanSubject export_subject(const std::string& piece_id);
ScanSubject session_subject(const std::string& session_id);

void register_scans(AppContext& context, Router& router, const std::shared_ptr<PictureReader>& reader,
                    const std::shared_ptr<const Scanner>& scanner);

}
