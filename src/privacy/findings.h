#pragma once

#include "core/context.h"
#include "privacy/scanner.h"

// What scans found, kept for each subject so that the user can decide about it.
namespace vellamor::privacy
{

struct ScanTextArgs {
    std::string subject_type;
    std::string subject_id;
    std::string text;
    bool persist = false;
};
RECORD(ScanTextArgs, subject_type, subject_id, text, DEFAULTED(persist))

// If asked to, keeps what was found.
TextScanReport scan_text(AppContext& context, const Scanner& scanner, const ScanTextArgs& args);

// What a search of pictures says of its findings: the scan, and the format in which they were seen.
struct SeenIn {
    std::string scan_id;
    std::string format;
    std::uint32_t frame_width = 0;
    std::uint32_t frame_height = 0;
};

// The findings of a subject that a scan looks for, and so replaces.
struct TextFindings {
};

// Those of one format only: the same data may lie elsewhere in another, or not be there.
struct ExportFindings {
    SeenIn seen_in;
};

struct TrackFindings {
    std::string track_id;
};

// Those of pictures that stand still. What is known of one that couldn't be read stays.
struct PictureFindings {
    std::vector<std::string> unread;
};

using Searched = std::variant<TextFindings, ExportFindings, TrackFindings, PictureFindings>;

// Makes the findings kept for what was searched those of the scan, and returns them as they are kept: data
// that was there before keeps its finding with what was decided about it, and what is no longer there is
// forgotten.
std::vector<PrivacyFinding> replace_findings(AppContext& context, Transaction& transaction,
                                             const ScanSubject& subject, const Searched& searched,
                                             const std::vector<ScannedFinding>& scanned);

struct FindingsArgs {
    std::optional<std::string> subject_type;
    std::optional<std::string> subject_id;
    bool only_pending = false;
};
RECORD(FindingsArgs, subject_type, subject_id, DEFAULTED(only_pending))

// The most severe first.
std::vector<PrivacyFinding> list_findings(Queries& database, const FindingsArgs& args);

// For the start: AI requests ended with the program, and their findings with them. What is kept beside
// findings that are gone goes too.
void clean_up_findings(AppContext& context);

}
