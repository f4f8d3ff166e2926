#pragma once

#include "core/jobs/job_kind.h"
#include "domain/records/frame.h"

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

// What a search of pictures has come to.
struct ExportScanSummary {
    std::uint32_t findings = 0;
    std::uint32_t critical = 0;
    std::uint32_t frames_analyzed = 0;
    std::uint32_t every_ms = 0;
    // Readings of texts that the program itself drew, which are judged as texts.
    std::uint32_t discounted_burned = 0;
    // A later version was searched before; what was found in this one is not kept.
    bool superseded = false;
    std::string note;
};
RECORD(ExportScanSummary, findings, critical, frames_analyzed, every_ms, discounted_burned, superseded, note)

// Queued for every video that is exported. Nobody may be there to do it.
inline constexpr JobKind<ScanExportArgs, ExportScanSummary> SCAN_EXPORT = {"privacy.scan_export",
                                                                           JobClass::HEAVY};

}
