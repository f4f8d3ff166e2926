#include "domain/summaries.h"

#include "core/store/members.h"
#include "core/text.h"
#include "domain/records/clips.h"
#include "domain/records/transcripts.h"
#include "domain/scripts.h"
#include "domain/spanish/prose.h"

namespace vellamor::store
{

namespace
{

struct BlockText {
    ScriptBlockKind kind{};
    std::string text;
    std::optional<std::uint32_t> pause_ms;
};
RECORD(BlockText, kind, text, pause_ms)

struct SceneText {
    std::vector<BlockText> blocks;
};
RECORD(SceneText, blocks)

struct ScriptParts {
    std::string id;
    std::string title;
    ScriptStatus status{};
    PieceKind kind{};
    std::optional<std::string> project_id;
    std::string updated_at;
    std::vector<SceneText> scenes;
};
RECORD(ScriptParts, id, title, status, kind, project_id, updated_at, scenes)

struct SessionParts {
    std::string id;
    std::string title;
    SessionState state{};
    std::optional<std::string> project_id;
    std::string started_at;
    std::int64_t duration_ns = 0;
    std::uint32_t tracks = 0;
    bool recovered = false;
    bool synthetic = false;
};
RECORD(SessionParts, id, title, state, project_id, started_at, duration_ns, tracks, recovered, synthetic)

// The document of an hour holds thousands of segments, of which nothing is wanted here. Within a text no
// quotes stand alone, so that the member of a track is found by its name.
constexpr std::string_view SESSION_PARTS =
    "id, data ->> 'title' AS title, state, project_id, data ->> 'started_at' AS started_at, data ->> "
    "'duration_ns' AS duration_ns, json_array_length(data, '$.tracks') AS tracks, coalesce(data ->> "
    "'recovered', 0) AS recovered, instr(data, '\"synthetic\":true') > 0 AS synthetic";

bool is_spoken(const SceneText& scene)
{
    return std::ranges::any_of(scene.blocks,
                               [](const BlockText& block) { return !text::trim(block.text).empty(); });
}

struct Count {
    std::string id;
    std::uint32_t count = 0;
};
RECORD(Count, id, count)

ScriptSummary summarize(const ScriptParts& script, std::uint16_t pace)
{
    std::size_t words = 0;
    std::uint64_t pauses_ms = 0;
    for (const SceneText& scene : script.scenes)
        for (const BlockText& block : scene.blocks)
            if (block.kind != ScriptBlockKind::NOTE) {
                words += prose::words(block.text).size();
                pauses_ms += block.pause_ms.value_or(0);
            }
    return {
        .id = script.id,
        .title = script.title,
        .status = script.status,
        .kind = script.kind,
        .estimated_seconds = scripts::speaking_seconds(words, pauses_ms, pace),
        .word_count = static_cast<std::uint32_t>(words),
        .project_id = script.project_id,
        .updated_at = script.updated_at,
        .notes_only = std::ranges::none_of(script.scenes, is_spoken),
    };
}

std::vector<ScriptSummary> summarize(AppContext& context, const std::vector<ScriptParts>& scripts)
{
    const std::uint16_t pace = scripts::speaking_pace(context.database);
    std::vector<ScriptSummary> summaries;
    for (const ScriptParts& script : scripts)
        summaries.push_back(summarize(script, pace));
    return summaries;
}

std::vector<SessionSummary> summarize(AppContext& context, const std::vector<SessionParts>& sessions)
{
    auto transcripts = count_by(context, kind_of<TimecodedTranscript>(), "session_id");
    auto candidates = count_by(context, kind_of<ClipCandidate>(), "session_id");
    auto pieces = count_by(context, kind_of<ContentPiece>(), "session_id");
    std::vector<SessionSummary> summaries;
    for (const SessionParts& session : sessions)
        summaries.push_back({
            .id = session.id,
            .title = session.title,
            .state = session.state,
            .project_id = session.project_id,
            .started_at = session.started_at,
            .duration_ns = session.duration_ns,
            .tracks = session.tracks,
            .recovered = session.recovered,
            .synthetic = session.synthetic,
            .has_transcript = transcripts[session.id] > 0,
            .clip_candidates = candidates[session.id],
            .pieces = pieces[session.id],
        });
    return summaries;
}

}

std::map<std::string, std::uint32_t> count_by(Queries& database, const DocumentKind& kind,
                                              std::string_view column, std::string_view wanted)
{
    std::map<std::string, std::uint32_t> counts;
    const auto read = [&](std::string_view condition) {
        return database.query<Count>(fmt::format(
            "SELECT {0} AS id, count(*) AS count FROM {1} WHERE {0} IS NOT NULL AND {2}{3} GROUP BY {0}",
            column, kind.table, wanted, condition));
    };
    for (const Count& all : read(""))
        counts.emplace(all.id, all.count);
    // Of thousands, few lie in the trash: the others are counted by the index alone.
    if (const std::string& hidden = hidden_ids(kind); !hidden.empty())
        for (const Count& out_of_sight : read(fmt::format(" AND id IN ({})", hidden)))
            counts[out_of_sight.id] -= out_of_sight.count;
    return counts;
}

std::vector<ScriptSummary> script_summaries(AppContext& context, const StoreListArgs& args)
{
    const DocumentKind& kind = kind_of<Script>();
    Listing listing = listing_of(kind, kind.body);
    listing.shown += " AND " + STANDS_FOR_ITSELF;
    const auto filter = args.filter();
    return summarize(
        context, decode<ScriptParts>(kind, list_rows<std::string>(context, listing, filter,
                                                                  filter ? ALL_ROWS : args.usual_limit())));
}

ScriptSummary script_summary(AppContext& context, const IdArg& args)
{
    return summarize(get_members<Script, ScriptParts>(context.database, args.id),
                     scripts::speaking_pace(context.database));
}

std::vector<SessionSummary> session_summaries(AppContext& context, const StoreListArgs& args)
{
    const auto filter = args.filter();
    return summarize(context,
                     list_rows<SessionParts>(context, listing_of(kind_of<RecordingSession>(), SESSION_PARTS),
                                             filter, filter ? ALL_ROWS : args.usual_limit()));
}

std::vector<ScriptSummary> script_summaries_where(AppContext& context, std::string_view condition)
{
    return summarize(context, list_where<Script, ScriptParts>(context, condition));
}

std::vector<SessionSummary> session_summaries_where(AppContext& context, std::string_view condition)
{
    return summarize(context, context.database.query<SessionParts>(
                                  fmt::format("SELECT {} FROM recording_sessions WHERE {} AND {}",
                                              SESSION_PARTS, shown<RecordingSession>(), condition)));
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
