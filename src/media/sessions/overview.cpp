#include "media/sessions/overview.h"

#include "core/store/store.h"
#include "domain/records/pieces.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"
#include "domain/sessions/transcripts.h"
#include "media/sessions/light_copies.h"
#include "media/sessions/pipeline.h"
#include "media/sessions/session_state.h"

namespace vellamor::media
{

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
    return overview;
}

}
