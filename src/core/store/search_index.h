#pragma once

#include "core/describe.h"
#include "core/store/database.h"

namespace vellamor::projects
{

struct IndexEntry {
    std::string title;
    std::string body;
    std::optional<std::string> project_id;
};

// Everything that can be searched for has one entry, written in the transaction that writes the thing itself.
// The entries of a project, and of all that belongs to it, stay while it is in the trash, where a search
// passes them over.
void reindex(Transaction& transaction, std::string_view entity_type, const std::string& id,
             const IndexEntry& entry);
void unindex(Transaction& transaction, std::string_view entity_type, const std::string& id);

// The index only notes what was deleted: the words stay in the file until its parts are merged, and in the
// database's log until that is emptied. This does both, in steps that leave others time to write. Whatever
// isn't done when it may no longer go on, the next call does. Without deletions since the last one it costs
// nothing.
void erase_deleted_words(Database& database, const std::function<bool()>& may_go_on);

struct SearchArgs {
    std::string query;
    std::optional<std::vector<std::string>> entity_types;
    std::optional<std::string> project_id;
    std::optional<std::int64_t> limit;
};
RECORD(SearchArgs, query, entity_types, project_id, limit)

struct SearchHit {
    std::string entity_type;
    std::string entity_id;
    std::optional<std::string> project_id;
    std::string title;
    std::string snippet;
};
RECORD(SearchHit, entity_type, entity_id, project_id, title, snippet)

// What holds every word of the query, or longer words that begin with them, best first. Only what has one of
// the ids, if any are given.
std::vector<SearchHit> search(Queries& database, const SearchArgs& args,
                              const std::optional<std::vector<std::string>>& ids = {});

// The query in the words of the index: nothing when the text has no word.
std::optional<std::string> query_terms(std::string_view text);

}
