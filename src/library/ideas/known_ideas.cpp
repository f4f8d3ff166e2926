#include "library/ideas/known_ideas.h"

#include "core/id.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"

#include <fmt/format.h>

#include <algorithm>
#include <unordered_map>

namespace vellamor::library
{

namespace
{

// In the order of SourceNotice.
constexpr std::string_view NOTICE_TAGS[] = {"retractado", "expresión de preocupación", "corregido",
                                            "preprint",   "tiene versión publicada",   "retirado"};
// In the order of TextAvailability.
constexpr std::string_view READ[] = {"Solo se han consultado los datos de la ficha.",
                                     "Solo se han consultado título y resumen; la lectura completa no se ha "
                                     "realizado.",
                                     "Texto completo disponible legalmente."};

// What is needed of each to know it again.
struct CitedWork {
    std::string id;
    std::string title;
    std::optional<std::string> doi;
    std::optional<std::string> pmid;
    std::vector<SourceNotice> notices;
};
RECORD(CitedWork, id, title, doi, pmid, notices)

struct CitingIdea {
    std::string id;
    std::string title;
    std::vector<std::string> source_ids;
};
RECORD(CitingIdea, id, title, source_ids)

}

bool KnownIdeas::Known::waits_for(const WorkIdentity& work) const
{
    return !work.is_preprint && !works.empty() && std::ranges::all_of(works, [&](const WorkIdentity& known) {
        return known.is_preprint && known.id != work.id && (!known.doi || known.doi != work.doi);
    });
}

KnownIdeas::KnownIdeas(Queries& database)
{
    read_new(database);
}

void KnownIdeas::read_new(Queries& database)
{
    const std::int64_t read_until = std::exchange(
        last_row, *database.query_first<std::int64_t>("SELECT IFNULL(max(rowid), 0) FROM ideas"));
    if (last_row == read_until)
        return;
    std::unordered_map<std::string, CitedWork> cited;
    for (CitedWork& work : store::list_where<SourceRecord, CitedWork>(
             database,
             "id IN (SELECT source.value FROM ideas, json_each(ideas.data, '$.source_ids') AS source "
             "WHERE ideas.rowid > ?)",
             read_until))
        cited.emplace(work.id, std::move(work));
    // All of them: one that was discarded years ago must not come back.
    for (const CitingIdea& idea : store::list_where<Idea, CitingIdea>(
             database, "rowid > ? ORDER BY updated_at DESC, id DESC", read_until)) {
        std::vector<WorkIdentity> works;
        for (const std::string& id : idea.source_ids)
            if (const auto work = cited.find(id); work != cited.end())
                works.emplace_back(id, work->second.title, work->second.doi, work->second.pmid,
                                   work->second.notices);
        add(idea.id, idea.title, std::move(works));
    }
}

void KnownIdeas::add(std::string id, std::string_view title, std::vector<WorkIdentity> works)
{
    ideas.push_back({.id = std::move(id)});
    // Where it cites works, these tell better than its title what it is about.
    if (works.empty())
        index.add(WorkIdentity(title), ideas.size() - 1);
    for (WorkIdentity& work : works)
        add_work(ideas.back(), std::move(work));
}

void KnownIdeas::add_work(Known& idea, WorkIdentity work)
{
    idea.works.push_back(work);
    index.add(std::move(work), static_cast<std::size_t>(&idea - ideas.data()));
}

KnownIdeas::Known* KnownIdeas::find(const WorkIdentity& work)
{
    const auto place = index.find(work);
    return place ? &ideas[*place] : nullptr;
}

std::string brief_citation(const std::vector<Author>& authors, const std::optional<std::string>& journal,
                           std::optional<std::int32_t> year)
{
    std::vector<std::string> parts;
    if (!authors.empty() && !authors[0].family.empty())
        parts.push_back(authors[0].family + (authors.size() > 1 ? " et al." : ""));
    if (!journal.value_or("").empty())
        parts.push_back(*journal);
    if (year)
        parts.push_back(std::to_string(*year));
    return text::join({parts.begin(), parts.end()}, " · ");
}

Idea idea_about(const SourceRecord& source, std::string identity_id)
{
    const std::string now = now_rfc3339();
    Idea idea{.id = new_id(),
              .identity_id = std::move(identity_id),
              .line_id = {},
              .title = source.title,
              .summary = fmt::format("{}. {}", brief_citation(source.authors, source.journal, source.year),
                                     entry_of(READ, source.text_availability)),
              .origin_ref = source.canonical_url,
              .origin_date = source.retrieved_at,
              .audience = {},
              .suggested_kind = {},
              .source_ids = {source.id},
              .priority = 3,
              .relevance = 50,
              .decision_reason = {},
              .postponed_until = {},
              .converted_script_id = {},
              .created_at = now,
              .updated_at = now};
    for (const SourceNotice notice : source.notices)
        idea.tags.emplace_back(entry_of(NOTICE_TAGS, notice));
    return idea;
}

}
