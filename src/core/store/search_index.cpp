#include "core/store/search_index.h"

#include "core/hash.h"
#include "core/id.h"
#include "core/settings.h"
#include "core/store/documents.h"
#include "core/text.h"

#include <fmt/format.h>

namespace vellamor::projects
{

namespace
{

constexpr std::size_t MOST_WORDS = 12;

// Names the last deletion whose words are still in the file.
const std::string DELETED_WORDS = "core.deleted_words";

// The index finds rows by their words and their number only. A number made of the entity spares each save a
// walk through the whole index.
std::int64_t row_of(std::string_view entity_type, const std::string& id)
{
    return std::stoll(sha256(fmt::format("{}\n{}", entity_type, id)).substr(0, 15), nullptr, 16);
}

// So many pages' worth; with a minus, all parts there are become one task first. Says whether anything was
// left to merge.
bool merge_parts(Transaction& transaction, int pages)
{
    const auto changes = [&] { return *transaction.query_first<std::int64_t>("SELECT total_changes()"); };
    const std::int64_t before = changes();
    transaction.execute("INSERT INTO search_index (search_index, rank) VALUES ('merge', ?)", pages);
    return changes() - before >= 2;
}

bool is_one_part(Transaction& transaction)
{
    return *transaction.query_first<int>("SELECT count(DISTINCT segid) FROM search_index_idx") <= 1;
}

// Of what can be searched for, transcripts and claims have no project of their own.
std::string without_hidden()
{
    std::string condition;
    for (const store::DocumentKind* kind : store::document_kinds())
        if (const std::string& hidden = store::hidden_ids(*kind); kind->index_entry && !hidden.empty())
            condition += fmt::format(" AND (entity_type <> '{}' OR entity_id NOT IN ({}))",
                                     to_text(kind->entity), hidden);
    return condition;
}

}

void reindex(Transaction& transaction, std::string_view entity_type, const std::string& id,
             const IndexEntry& entry)
{
    transaction.execute("INSERT OR REPLACE INTO search_index (rowid, entity_type, entity_id, project_id, "
                        "title, body) VALUES (?, ?, ?, ?, ?, ?)",
                        row_of(entity_type, id), entity_type, id, entry.project_id, entry.title, entry.body);
}

void unindex(Transaction& transaction, std::string_view entity_type, const std::string& id)
{
    if (transaction.execute("DELETE FROM search_index WHERE rowid = ?", row_of(entity_type, id)) > 0)
        settings::set(transaction, DELETED_WORDS, new_id());
}

void erase_deleted_words(Database& database, const std::function<bool()>& may_go_on)
{
    const auto deletion = settings::get<std::string>(database, DELETED_WORDS);
    if (!deletion)
        return;
    OwnConnection connection(database);
    // What is saved meanwhile makes a part of its own, beside which the words stay. So the steps, at first of
    // some milliseconds, grow until nobody comes in between.
    constexpr int FEWEST_PAGES = 64;
    constexpr int MOST_PAGES = 1 << 20;
    bool is_whole = false;
    for (int pages = FEWEST_PAGES; !is_whole; pages = std::min(pages * 4, MOST_PAGES))
        for (bool is_first = true, is_more = true; is_more && !is_whole; is_first = false) {
            if (!may_go_on())
                return;
            connection.write([&](Transaction& transaction) {
                is_more = merge_parts(transaction, is_first ? -pages : pages);
                is_whole = is_one_part(transaction);
            });
        }

    // Others wait while the log is emptied, and that waits for whoever reads.
    connection.query<int>("PRAGMA busy_timeout = 100");
    const bool is_log_in_use = *connection.query_first<int>("PRAGMA wal_checkpoint(TRUNCATE)") != 0;
    connection.write([&](Transaction& transaction) {
        if (!is_log_in_use && settings::get<std::string>(transaction, DELETED_WORDS) == deletion)
            settings::remove(transaction, DELETED_WORDS);
    });
}

namespace
{

// Around what the index has found in a text.
constexpr char FOUND = '\x02';
constexpr char FOUND_END = '\x03';

// Some words around the first that was found. The index itself would look at every word that was found once
// more for each of them, which in a text with thousands takes minutes.
std::string excerpt(std::string_view marked)
{
    constexpr std::size_t WORDS = 12;
    constexpr int WORDS_BEFORE = 4;
    // More than so many words have.
    constexpr std::size_t MOST_BYTES = 4'000;

    const std::size_t found = marked.find(FOUND);
    std::size_t start = found == marked.npos ? 0 : found;
    for (int blanks = 0; start > 0; --start)
        if (std::string_view(" \n\t").find(marked[start - 1]) != std::string_view::npos &&
            ++blanks > WORDS_BEFORE)
            break;
    auto words = text::split_white_space(marked.substr(start, MOST_BYTES));
    const bool has_more = words.size() > WORDS;
    words.resize(std::min(words.size(), WORDS));
    std::string excerpt = start > 0 ? "…" : "";
    for (const char letter : text::join(words, " "))
        if (letter == FOUND)
            excerpt += "‹";
        else if (letter == FOUND_END)
            excerpt += "›";
        else
            excerpt += letter;
    return text::valid_utf8(excerpt + (has_more ? "…" : ""));
}

std::vector<std::string> words_of_query(std::string_view text)
{
    // Text that was copied from a document may carry its accents apart; the index knows how to read them.
    auto words = text::runs_of(text, [](char32_t character) {
        return text::is_word_character(character) || text::is_mark(character);
    });
    words.resize(std::min(words.size(), MOST_WORDS));
    return {words.begin(), words.end()};
}

// Kinds of which a single thing has hundreds, such as a film its claims.
std::string parts()
{
    const auto kinds = store::document_kinds();
    const auto belongs_to_any = [&](const store::Owner& owner) {
        const auto kind = std::ranges::find(
            kinds, owner.kind, [](const store::DocumentKind* kind) { return std::optional(kind->entity); });
        return kind != kinds.end() && !(*kind)->belongs_to.empty();
    };
    std::vector<std::string> names;
    for (const store::DocumentKind* kind : kinds)
        if (kind->index_entry && std::ranges::any_of(kind->belongs_to, belongs_to_any))
            names.push_back(fmt::format("'{}'", to_text(kind->entity)));
    return fmt::format("{}", fmt::join(names, ", "));
}

}

std::vector<SearchHit> search(Queries& database, const SearchArgs& args,
                              const std::optional<std::vector<std::string>>& ids)
{
    const auto words = words_of_query(args.query);
    if (words.empty())
        return {};
    // The index sorts by rank itself, so that the rest is looked at for the best rows only. A word in the
    // title weighs more than any number in the text.
    static const std::string statement =
        "SELECT entity_type, entity_id, project_id, title, highlight(search_index, 4, char(2), char(3)) AS "
        "snippet FROM search_index WHERE search_index MATCH ?1 AND rank MATCH 'bm25(0, 0, 0, 1000.0, 1.0)' "
        "AND "
        "(?2 = '[]' OR entity_type IN (SELECT value FROM json_each(?2))) AND (?3 IS NULL OR project_id = "
        "?3) AND (?5 IS NULL OR entity_id IN (SELECT value FROM json_each(?5))) AND (entity_type IN (" +
        parts() + ")) = ?6 AND rowid NOT IN (SELECT value FROM json_each(?7))" + without_hidden() +
        " ORDER BY rank LIMIT ?4";
    const auto most = static_cast<std::size_t>(std::clamp<std::int64_t>(args.limit.value_or(30), 1, 200));
    // In quotes no word is taken for an operator, and with the star each may be the beginning of a longer
    // one.
    const std::string whole = fmt::format("\"{}\"", fmt::join(words, "\" \""));
    const std::string beginnings = fmt::format("\"{}\"*", fmt::join(words, "\"* \""));

    struct Look {
        const std::string& terms;
        bool at_parts = false;
        std::size_t most = 0;
    };

    // Things before their parts, of which a few stand among them: else a long film would fill the list.
    const Look looks[] = {{whole, false, most},
                          {whole, true, most / 4},
                          {beginnings, false, most},
                          {whole, true, most},
                          {beginnings, true, most}};
    std::vector<SearchHit> hits;
    std::vector<std::int64_t> known;
    for (const Look& look : looks) {
        if (hits.size() == most)
            break;
        for (SearchHit& hit : database.query<SearchHit>(
                 statement, look.terms, args.entity_types.value_or(std::vector<std::string>()),
                 args.project_id, std::min(look.most, most - hits.size()), ids, look.at_parts, known)) {
            hit.snippet = excerpt(hit.snippet);
            known.push_back(row_of(hit.entity_type, hit.entity_id));
            hits.push_back(std::move(hit));
        }
    }
    return hits;
}

std::optional<std::string> query_terms(std::string_view text)
{
    const auto words = words_of_query(text);
    if (words.empty())
        return std::nullopt;
    return fmt::format("\"{}\"*", fmt::join(words, "\"* \""));
}

}
