#include "domain/summaries.h"

#include "core/store/store.h"
#include "core/text.h"

namespace vellamor::store
{

namespace
{

struct BlockText {
    std::string text;
};
RECORD(BlockText, text)

struct SceneText {
    std::vector<BlockText> blocks;
};
RECORD(SceneText, blocks)

struct ScriptParts {
    std::string id;
    std::string title;
    ScriptStatus status{};
    PieceKind kind{};
    double estimated_seconds = 0;
    std::uint32_t word_count = 0;
    std::optional<std::string> project_id;
    std::string updated_at;
    std::vector<SceneText> scenes;
};
RECORD(ScriptParts, id, title, status, kind, estimated_seconds, word_count, project_id, updated_at, scenes)

struct TrackOrigin {
    bool synthetic = false;
};
RECORD(TrackOrigin, DEFAULTED(synthetic))

struct SessionParts {
    std::string id;
    std::string title;
    SessionState state{};
    std::optional<std::string> project_id;
    std::string started_at;
    std::int64_t duration_ns = 0;
    std::vector<TrackOrigin> tracks;
    bool recovered = false;
};
RECORD(SessionParts, id, title, state, project_id, started_at, duration_ns, tracks, DEFAULTED(recovered))

bool is_spoken(const SceneText& scene)
{
    return std::ranges::any_of(scene.blocks,
                               [](const BlockText& block) { return !text::trim(block.text).empty(); });
}

struct Count {
    std::string session_id;
    std::uint32_t count = 0;
};
RECORD(Count, session_id, count)

std::map<std::string, std::uint32_t> count_by_session(Queries& database, std::string_view table)
{
    std::map<std::string, std::uint32_t> counts;
    for (const Count& count : database.query<Count>(
             fmt::format("SELECT session_id, count(*) AS count FROM {} WHERE session_id IS NOT NULL GROUP BY "
                         "session_id",
                         table)))
        counts.emplace(count.session_id, count.count);
    return counts;
}

}

std::vector<ScriptSummary> script_summaries(AppContext& context, const StoreListArgs& args)
{
    std::vector<ScriptSummary> summaries;
    for (const ScriptParts& script : list_parts<Script, ScriptParts>(context, args))
        summaries.push_back({
            .id = script.id,
            .title = script.title,
            .status = script.status,
            .kind = script.kind,
            .estimated_seconds = script.estimated_seconds,
            .word_count = script.word_count,
            .project_id = script.project_id,
            .updated_at = script.updated_at,
            .notes_only = std::ranges::none_of(script.scenes, is_spoken),
        });
    return summaries;
}

std::vector<SessionSummary> session_summaries(AppContext& context, const StoreListArgs& args)
{
    auto transcripts = count_by_session(context, "transcripts");
    auto candidates = count_by_session(context, "clip_candidates");
    auto pieces = count_by_session(context, "content_pieces");
    std::vector<SessionSummary> summaries;
    for (const SessionParts& session : list_parts<RecordingSession, SessionParts>(context, args))
        summaries.push_back({
            .id = session.id,
            .title = session.title,
            .state = session.state,
            .project_id = session.project_id,
            .started_at = session.started_at,
            .duration_ns = session.duration_ns,
            .tracks = static_cast<std::uint32_t>(session.tracks.size()),
            .recovered = session.recovered,
            .synthetic = std::ranges::any_of(session.tracks, &TrackOrigin::synthetic),
            .has_transcript = transcripts[session.id] > 0,
            .clip_candidates = candidates[session.id],
            .pieces = pieces[session.id],
        });
    return summaries;
}

std::vector<SourceSummary> source_summaries(AppContext& context, const SourceSummariesArgs& args)
{
    // Abstracts are most of a source, and no list shows them.
    const auto rows =
        context.database.query<std::string>("SELECT json_remove(data, '$.abstract_text') FROM sources WHERE "
                                            "?1 IS NULL OR id IN (SELECT value FROM "
                                            "json_each(?1)) ORDER BY created_at DESC, id DESC",
                                            args.ids);
    return decode<SourceSummary>(kind_of<SourceRecord>(), rows);
}

}
