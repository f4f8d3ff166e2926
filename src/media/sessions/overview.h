#pragma once

#include "core/context.h"
#include "domain/records/pieces.h"
#include "domain/records/session_media.h"

namespace vellamor::media
{

// All that the editing view shows of a recording.
struct SessionOverview {
    RecordingSession session;
    PipelineStatus pipeline;
    std::optional<Derivatives> derivatives;
    std::optional<IngestReport> ingest;
    std::optional<std::string> transcript_id;
    std::uint32_t candidates = 0;
    std::vector<ContentPiece> pieces;
    std::int64_t end_ns = 0;
    // Of its originals, now.
    std::uint32_t missing_files = 0;
    // Where nothing can be played, since that is away now: the disk, or the folder on it.
    std::optional<std::string> missing_folder;
};
RECORD(SessionOverview, session, pipeline, derivatives, ingest, transcript_id, candidates, pieces, end_ns,
       missing_files, missing_folder)

SessionOverview session_overview(AppContext& context, const std::string& session_id);

}
