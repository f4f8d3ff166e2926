#include "library/archive/search.h"

#include "core/records/entities.h"
#include "core/store/search_index.h"
#include "core/store/store.h"
#include "core/store/wanted_queries.h"
#include "core/text.h"
#include "domain/pieces.h"
#include "domain/records/kinds.h"
#include "domain/records/transcripts.h"

#include <algorithm>

namespace vellamor::library
{

namespace
{

constexpr std::int64_t USUAL_LIMIT = 40;

struct Facts {
    std::optional<std::string> status;
    std::optional<std::vector<std::string>> tags;
    std::optional<PieceKind> kind;
    std::optional<std::string> updated_at;
};
RECORD(Facts, status, tags, kind, updated_at)

// Nothing for kinds that have neither.
std::string_view facts_statement(std::string_view type)
{
    if (type == "piece")
        return "SELECT status, tags, kind, updated_at FROM content_pieces WHERE id = ?";
    if (type == "project")
        return "SELECT status, tags FROM projects WHERE id = ?";
    if (type == "script")
        return "SELECT status, data ->> 'kind' AS kind, updated_at FROM scripts WHERE id = ?";
    if (type == "session")
        return "SELECT state AS status FROM recording_sessions WHERE id = ?";
    if (type == "idea")
        return "SELECT status, data -> 'tags' AS tags FROM ideas WHERE id = ?";
    return "";
}

struct Filtered {
    std::string id;
    std::optional<WorkflowStatus> status;
    std::vector<std::string> tags;
};
RECORD(Filtered, id, status, tags)

// What has the status and the tag that are asked for. Looked for among the best hits only, it would often
// seem not to be there.
std::optional<std::vector<std::string>> ids_with(Queries& database,
                                                 const std::optional<WorkflowStatus>& status,
                                                 const std::optional<std::string>& tag)
{
    if (!status && !tag)
        return std::nullopt;
    const std::string lower = text::lower(tag.value_or(""));
    const auto is_it = [&](const std::string& other) { return text::lower(other) == lower; };
    std::vector<std::string> ids;
    for (const Filtered& one : database.query<Filtered>(
             "SELECT id, status, iif(json_valid(tags), tags, '[]') AS tags FROM content_pieces UNION ALL "
             "SELECT id, status, iif(json_valid(tags), tags, '[]') FROM projects UNION ALL "
             "SELECT id, NULL, coalesce(data -> 'tags', '[]') FROM ideas WHERE json_valid(data)"))
        if ((!status || one.status == status) && (!tag || std::ranges::any_of(one.tags, is_it)))
            ids.push_back(one.id);
    return ids;
}

// What was found stands between ‹ and ›, with some of the text around it.
std::optional<std::int64_t> moment_of(const TimecodedTranscript& transcript, std::string_view snippet)
{
    constexpr std::string_view OPENS = "‹";
    const std::size_t opens = snippet.find(OPENS);
    const std::size_t closes = snippet.find("›");
    if (opens == std::string_view::npos || closes == std::string_view::npos)
        return {};
    std::string_view before = snippet.substr(0, opens);
    if (constexpr std::string_view LEFT_OUT = "…"; before.starts_with(LEFT_OUT))
        before.remove_prefix(LEFT_OUT.size());
    const std::string_view found = snippet.substr(opens + OPENS.size(), closes - opens - OPENS.size());

    std::vector<std::string_view> texts;
    for (const TranscriptSegment& segment : transcript.segments)
        texts.emplace_back(segment.text);
    const std::string whole = text::join(texts, " ");
    std::size_t place = whole.find(std::string(before) + std::string(found));
    if (place == std::string::npos)
        return {};
    place += before.size();
    for (const TranscriptSegment& segment : transcript.segments) {
        if (place >= segment.text.size() + 1) {
            place -= segment.text.size() + 1;
            continue;
        }
        const std::size_t word =
            text::split_white_space(std::string_view(segment.text).substr(0, place)).size();
        return word < segment.words.size() ? segment.words[word].start_ns : segment.start_ns;
    }
    return {};
}

// A publication is found by its title as a piece and by its words as a text. It is one thing, and told once.
void tell_publications_once(Queries& database, std::vector<projects::SearchHit>& found)
{
    for (auto text = found.begin(); text != found.end();) {
        const auto piece =
            text->entity_type == "script"
                ? database.query_first<std::string>(
                      fmt::format("SELECT id FROM content_pieces WHERE script_id = ? AND {}", IS_PUBLICATION),
                      text->entity_id)
                : std::nullopt;
        const auto same = std::ranges::find_if(found, [&](const projects::SearchHit& hit) {
            return hit.entity_type == "piece" && hit.entity_id == piece;
        });
        if (same == found.end()) {
            ++text;
            continue;
        }
        // In the better place of both, with the words that were found.
        same->snippet = text->snippet;
        if (same < text) {
            text = found.erase(text);
        } else {
            *text++ = std::move(*same);
            found.erase(same);
        }
    }
}

// The number of each asker's last search.
class Askers
{
public:
    std::function<bool()> are_waiting(const std::string& asker)
    {
        const std::lock_guard lock(mutex);
        return [this, asker, number = ++last[asker]] {
            const std::lock_guard lock(mutex);
            return last[asker] == number;
        };
    }

private:
    std::mutex mutex;
    std::map<std::string, std::uint64_t> last;
};

}

std::vector<LibrarySearchHit> search_library(AppContext& context, const LibrarySearchArgs& args)
{
    static Askers askers;
    std::optional<WantedQueries> wanted;
    if (args.asker)
        wanted.emplace(askers.are_waiting(*args.asker));
    auto found = projects::search(context,
                                  {.query = args.query,
                                   .entity_types = args.entity_types,
                                   .project_id = args.project_id,
                                   .limit = args.limit.value_or(USUAL_LIMIT)},
                                  ids_with(context, args.status, args.tag));
    tell_publications_once(context, found);
    std::vector<LibrarySearchHit> hits;
    for (const projects::SearchHit& hit : found) {
        Facts facts;
        if (const auto statement = facts_statement(hit.entity_type); !statement.empty())
            facts = context.database.query_first<Facts>(statement, hit.entity_id).value_or(Facts());
        hits.push_back({
            .entity_type = hit.entity_type,
            .entity_id = hit.entity_id,
            .project_id = hit.project_id,
            .project_name = context.database.query_first<std::string>(
                "SELECT name FROM projects WHERE id = ?", hit.project_id),
            .title = hit.title,
            .snippet = hit.snippet,
            .status = facts.status,
            .tags = pieces::without_archive_mark(std::move(facts.tags).value_or(std::vector<std::string>())),
            .kind = facts.kind,
            .updated_at = std::move(facts.updated_at),
        });
        // Found in a talk, it is named by that.
        if (hit.entity_type != to_text(EntityKind::TRANSCRIPT))
            continue;
        if (const auto transcript = store::find<TimecodedTranscript>(context, hit.entity_id)) {
            hits.back().at_ns = moment_of(*transcript, hit.snippet);
            hits.back().title =
                context.database
                    .query_first<std::string>("SELECT data ->> 'title' FROM recording_sessions WHERE id = ?",
                                              transcript->session_id)
                    .value_or(hit.title);
        }
    }
    return hits;
}

}
