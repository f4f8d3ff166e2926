#pragma once

#include "domain/records/exports.h"
#include "domain/records/visual_identity.h"
#include "domain/services/export_hooks.h"
#include "media/sessions/session_media.h"

namespace vellamor::media
{

// How a piece stood when its export was asked for. All formats of it are made of the same, however long the
// last one has to wait.
struct AskedPiece {
    std::uint32_t revision = 0;
    // Of the list's history.
    std::int64_t version = 0;
    VisualIdentity visual;
};
RECORD(AskedPiece, revision, version, visual)

AskedPiece piece_as_asked(AppContext& context, const std::string& edl_id);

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
    std::optional<AskedPiece> piece;
};
RECORD(ExportRequest, edl_id, settings, final_export, batch_id, output_dir, ordinal, LEFT_OUT(piece))

// What a request is about, as it stands now, or stood when it was asked for.
struct Exportable {
    EditDecisionList edl;
    ContentPiece piece;
    SessionMedia media;
    ExportClearance clearance;
};

// Fails when the list can't be shown, or the piece may not leave in this way.
Exportable open_exportable(AppContext& context, const ExportRequest& request);

bool shows_the_same(const EditDecisionList& one, const EditDecisionList& other);

// The new job, or the one that makes the same already.
Job request_export(AppContext& context, const ExportRequest& request);

}
