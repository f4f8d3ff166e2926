#include "core/store/stored_paths.h"

#include "core/describe.h"
#include "core/store/documents.h"

#include <fmt/format.h>

#include <set>

namespace vellamor::store
{

namespace
{

struct FoundPath {
    std::int64_t row = 0;
    // Where it stands in the column's JSON: "$.tracks[3].path".
    std::string place;
    std::string path;
};
RECORD(FoundPath, row, place, path)

// A path that the folder has: its own, or one below it. "/v/Uno-2" doesn't lie in "/v/Uno".
constexpr std::string_view LIES_IN_FOLDER = "({0} = ?1 OR substr({0}, 1, length(?1) + 1) = ?1 || '/')";

std::string without_end(std::string_view path)
{
    while (path.size() > 1 && path.ends_with('/'))
        path.remove_suffix(1);
    return std::string(path);
}

// "$.tracks.path" for "$.tracks[3]."path"", as SQLite may write it.
std::string plain_place(std::string_view place)
{
    std::string name;
    bool is_number = false;
    for (const char letter : place) {
        is_number = letter == '[' || (is_number && letter != ']');
        if (!is_number && letter != ']' && letter != '"')
            name += letter;
    }
    return name;
}

// A member of a record that is kept in a column of its own, or in the JSON of a column.
struct Place {
    std::string_view table;
    std::string_view column;
    std::string_view member = "";
    std::string condition = "true";
};

std::vector<FoundPath> find(Transaction& transaction, const Place& place, const std::string& folder)
{
    if (place.member.empty())
        return transaction.query<FoundPath>(
            fmt::format("SELECT rowid AS row, '' AS place, {0} AS path FROM {1} WHERE {2}", place.column,
                        place.table, fmt::format(LIES_IN_FOLDER, place.column)),
            folder);
    const std::string quoted = to_json(folder);
    // Few rows name the folder at all, and only those are taken apart.
    auto found = transaction.query<FoundPath>(
        fmt::format(
            "SELECT whole.rowid AS row, part.fullkey AS place, part.value AS path "
            "FROM (SELECT rowid, {0} FROM {1} WHERE {2} AND instr({0}, ?2) AND json_valid({0})) AS whole, "
            "json_tree(whole.{0}) AS part WHERE part.type = 'text' AND {3}",
            place.column, place.table, place.condition, fmt::format(LIES_IN_FOLDER, "part.value")),
        folder, quoted.substr(1, quoted.size() - 2));
    std::erase_if(found, [&](const FoundPath& part) {
        return plain_place(part.place) != fmt::format("$.{}", place.member);
    });
    return found;
}

// Returns the rows that have changed.
std::set<std::int64_t> move(Transaction& transaction, const Place& place, const std::string& from,
                            const std::string& to)
{
    std::set<std::int64_t> rows;
    for (const FoundPath& found : find(transaction, place, from)) {
        const std::string moved = to + found.path.substr(from.size());
        if (place.member.empty())
            transaction.execute(
                fmt::format("UPDATE {} SET {} = ? WHERE rowid = ?", place.table, place.column), moved,
                found.row);
        else
            transaction.execute(fmt::format("UPDATE {0} SET {1} = json_replace({1}, ?, ?) WHERE rowid = ?",
                                            place.table, place.column),
                                found.place, moved, found.row);
        rows.insert(found.row);
    }
    return rows;
}

// "derivatives.tracks.path" is the member "tracks.path" of the column "derivatives".
Place column_and_member(std::string_view table, std::string_view path)
{
    const auto end = path.find('.');
    return {table, path.substr(0, end), end == std::string_view::npos ? "" : path.substr(end + 1)};
}

}

void move_paths(AppContext& context, Transaction& transaction, const std::string& from_folder,
                const std::string& to_folder)
{
    const std::string from = without_end(from_folder);
    const std::string to = without_end(to_folder);
    for (const DocumentKind* kind : document_kinds()) {
        std::set<std::int64_t> changed;
        for (const std::string_view path : kind->paths) {
            changed.merge(move(transaction,
                               kind->body == "data" ? Place{kind->table, "data", path}
                                                    : column_and_member(kind->table, path),
                               from, to));
            move(transaction,
                 {"entity_history", "snapshot", path,
                  fmt::format("entity_type = '{}'", to_text(kind->entity))},
                 from, to);
        }
        for (const Detail& detail : kind->details)
            for (const std::string_view path : detail.paths)
                move(transaction, column_and_member(detail.table, path), from, to);
        for (const std::int64_t row : changed)
            transaction.after_commit([&context, kind,
                                      id = *transaction.query_first<std::string>(
                                          fmt::format("SELECT id FROM {} WHERE rowid = ?", kind->table),
                                          row)] { entity_changed(context.events, kind->entity, id); });
    }
}

}
