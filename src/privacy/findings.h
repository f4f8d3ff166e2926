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

// If asked to, makes the findings kept for the subject's text those of this scan: data that was there before
// keeps its finding with what was decided about it, and what is no longer there is forgotten.
TextScanReport scan_text(AppContext& context, const Scanner& scanner, const ScanTextArgs& args);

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
