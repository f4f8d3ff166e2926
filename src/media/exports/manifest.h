#pragma once

#include "domain/records/exports.h"
#include "domain/services/export_hooks.h"

namespace vellamor::media
{

// What an export has made, and of what.
struct ExportedVideo {
    const EditDecisionList& edl;
    const ContentPiece& piece;
    const ExportClearance& clearance;
    const ExportJob& record;
    std::string_view preset;
    bool is_draft = false;
    // Searches the video for personal data. Nobody may be there to do it.
    std::optional<std::string> scan_job_id;
    std::size_t burned_texts = 0;
    std::vector<std::string> side_files;
};

// For whoever receives the files: what was exported, how, and what was decided about it.
std::string manifest(const ExportedVideo& video);

}
