#include "media/sessions/overview.h"

#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/records/pieces.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"
#include "domain/sessions/transcripts.h"
#include "media/sessions/light_copies.h"
#include "media/sessions/pipeline.h"
#include "media/sessions/session_state.h"

namespace vellamor::media
{

namespace
{

// The first folder on the way there that isn't: that of the disk, where it was unplugged.
std::string first_missing(const std::filesystem::path& folder)
{
    std::filesystem::path place;
    std::error_code unreachable;
    for (const auto& part : folder) {
        place /= part;
        if (!std::filesystem::exists(place, unreachable))
            return place;
    }
    return folder;
}

std::optional<std::string> missing_folder(AppContext& context, const RecordingSession& session)
{
    if (session.project_id)
        if (const auto project = store::find<Project>(context, *session.project_id);
            project && !projects::is_own_folder(project->id, project->root_dir))
            return first_missing(project->root_dir);
    std::error_code unreachable;
    if (!std::filesystem::is_directory(session.root_dir, unreachable))
        return first_missing(session.root_dir);
    return std::nullopt;
}

}

SessionOverview session_overview(AppContext& context, const std::string& session_id)
{
    SessionOverview overview = {.session = store::get<RecordingSession>(context, session_id)};
    overview.pipeline = pipeline_status(context, session_id);
    overview.derivatives = valid_copies(context, overview.session);
    overview.ingest = stored_state<IngestReport>(context, session_id);
    overview.transcript_id = sessions::latest_transcript_id(context, session_id);
    overview.candidates = context.database
                              .query_first<std::uint32_t>(
                                  "SELECT count(*) FROM clip_candidates WHERE session_id = ?", session_id)
                              .value();
    overview.pieces = store::list_by<ContentPiece>(context, "session_id", session_id);
    overview.end_ns = sessions::media_end_ns(overview.session);
    overview.missing_files = sessions::count_missing_files(overview.session);
    if (!overview.derivatives)
        overview.missing_folder = missing_folder(context, overview.session);
    return overview;
}

}
