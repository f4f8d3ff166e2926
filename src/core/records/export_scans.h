#pragma once

#include "core/jobs/job_kind.h"
#include "core/records/frame.h"

namespace vellamor
{

// A text that the program itself drew into an exported video.
struct BurnedText {
    TimeRange range;
    std::string text;
};
RECORD(BurnedText, range, text)

// Asks for an exported video to be searched for personal data; also the payload of the job that does it.
struct ScanExportArgs {
    std::string piece_id;
    std::string file;
    std::optional<std::uint32_t> every_ms;
    std::optional<std::string> export_id;
    std::optional<std::string> edl_id;
    std::optional<std::uint32_t> edl_revision;
    std::optional<bool> draft;
    std::optional<std::vector<BurnedText>> burned_text;
};
RECORD(ScanExportArgs, piece_id, file, every_ms, export_id, edl_id, edl_revision, draft, burned_text)

// Queued for every video that is exported. Nobody may be there to do it.
inline constexpr JobKind<ScanExportArgs> SCAN_EXPORT = {"privacy.scan_export", JobClass::HEAVY};

}
