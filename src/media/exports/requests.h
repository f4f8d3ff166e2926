#pragma once

#include "domain/records/exports.h"
#include "domain/services/export_hooks.h"
#include "media/sessions/session_media.h"

namespace vellamor::media
{

// One list in one format; also the payload of the job that exports it.
struct ExportRequest {
    std::string edl_id;
    ExportSettings settings;
    bool final_export = false;
    std::optional<std::string> batch_id;
    // Where the user wants it.
    std::optional<std::string> output_dir;
    // The piece's place in its batch.
    std::optional<std::uint32_t> ordinal;
};
RECORD(ExportRequest, edl_id, settings, final_export, batch_id, output_dir, ordinal)

// What a request is about, as it stands now.
struct Exportable {
    EditDecisionList edl;
    ContentPiece piece;
    SessionMedia media;
    ExportClearance clearance;
};

// Fails when the list can't be shown, or the piece may not leave in this way.
Exportable open_exportable(AppContext& context, const ExportRequest& request);

// The new job, or the one that makes the same already.
Job request_export(AppContext& context, const ExportRequest& request);

}
