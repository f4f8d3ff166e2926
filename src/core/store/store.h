#pragma once

#include "core/context.h"
#include "core/store/documents.h"
#include "core/store/listing.h"

#include <fmt/format.h>

// The records of document_kinds() are written and read here only. A write keeps the search index and is
// announced on the event bus once it is committed. What reads takes the context or a transaction.
namespace vellamor::store
{

void save(AppContext& context, Transaction& transaction, const DocumentKind& kind, const void* record);
bool remove(AppContext& context, Transaction& transaction, const DocumentKind& kind, const std::string& id);

// The stored texts, and one of them as a record of the type: that of its kind, or one with some of its
// members.
std::optional<std::string> find(Queries& database, const DocumentKind& kind, const std::string& id);
// Why there is none: it is gone, or lies in the trash.
AppError missing(Queries& database, const DocumentKind& kind, const std::string& id);
// For other columns than the whole text.
Listing listing_of(const DocumentKind& kind, std::string_view columns);
std::vector<std::string> list(Queries& database, const DocumentKind& kind,
                              const std::optional<Filter>& filter, std::int64_t limit);
void decode(const DocumentKind& kind, const RecordType& type, const std::string& data, void* record);

template <Record T>
std::vector<T> decode(const DocumentKind& kind, const std::vector<std::string>& rows)
{
    std::vector<T> records(rows.size());
    for (std::size_t index = 0; index < rows.size(); ++index)
        decode(kind, description<T>, rows[index], &records[index]);
    return records;
}

// Inserts the record or replaces the one with its id.
template <Record T>
void save(AppContext& context, Transaction& transaction, const T& record)
{
    save(context, transaction, kind_of<T>(), &record);
}

template <Record T>
void save(AppContext& context, const T& record)
{
    context.database.write([&](Transaction& transaction) { save(context, transaction, record); });
}

// For good, with all that belongs to it: its versions, what was found in it, and the records that name it as
// their owner. Says whether there was one.
template <Record T>
bool remove(AppContext& context, Transaction& transaction, const std::string& id)
{
    return remove(context, transaction, kind_of<T>(), id);
}

template <Record T>
bool remove(AppContext& context, const std::string& id)
{
    return context.database.write(
        [&](Transaction& transaction) { return remove<T>(context, transaction, id); });
}

template <Record T>
std::optional<T> find(Queries& database, const std::string& id)
{
    std::optional<T> record;
    if (const auto data = find(database, kind_of<T>(), id))
        decode(kind_of<T>(), description<T>, *data, &record.emplace());
    return record;
}

template <Record T>
T get(Queries& database, const std::string& id)
{
    auto record = find<T>(database, id);
    if (!record)
        throw missing(database, kind_of<T>(), id);
    return std::move(*record);
}

// The way to change what is stored: nobody else's change is lost between the reading and the saving. Returns
// what was saved.
//
//     store::update<Script>(context, id, [&](Script& script) { script.title = title; });
template <Record T, class Change>
T update(AppContext& context, Transaction& transaction, const std::string& id, Change&& change)
{
    T record = get<T>(transaction, id);
    change(record);
    save(context, transaction, record);
    return record;
}

template <Record T, class Change>
T update(AppContext& context, const std::string& id, Change&& change)
{
    return context.database.write([&](Transaction& transaction) {
        return update<T>(context, transaction, id, std::forward<Change>(change));
    });
}

// All whose key has the value, the last saved first.
template <Record T>
std::vector<T> list_by(Queries& database, std::string_view key, const std::string& value)
{
    return decode<T>(kind_of<T>(), list(database, kind_of<T>(), Filter{key, value}, ALL_ROWS));
}

template <Record T>
std::vector<T> list_all(Queries& database)
{
    return decode<T>(kind_of<T>(), list(database, kind_of<T>(), {}, ALL_ROWS));
}

// Those that are shown and for which a condition holds, in the order that stands behind it. The condition is
// a component's own text: what comes from outside is a value. Part is as below.
//
//     store::list_where<Script>(context, "line_id = ? ORDER BY updated_at DESC LIMIT 5", line)
template <Record T, Record Part = T, class... Values>
std::vector<Part> list_where(Queries& database, std::string_view condition, const Values&... values)
{
    const DocumentKind& kind = kind_of<T>();
    return decode<Part>(
        kind, database.query<std::string>(fmt::format("SELECT {} FROM {} WHERE {} AND {}", kind.body,
                                                      kind.table, shown(kind), condition),
                                          values...));
}

// At least one and at most 10,000, the last saved first.
template <Record T>
std::vector<T> list_recent(Queries& database, std::int64_t limit)
{
    return decode<T>(kind_of<T>(), list(database, kind_of<T>(), {}, at_most(limit)));
}

template <Record T>
std::vector<T> list(Queries& database, const StoreListArgs& args)
{
    return args.key && args.value ? list_by<T>(database, *args.key, *args.value)
                                  : list_recent<T>(database, args.usual_limit());
}

// The same list with those members only that Part has, which must have the names and types of the whole
// record's. For lists that show titles and states: a recording's document holds every segment of every track.
//
//     store::list_parts<RecordingSession, SessionTitle>(context, args)
template <Record T, Record Part>
std::vector<Part> list_parts(Queries& database, const StoreListArgs& args)
{
    const DocumentKind& kind = kind_of<T>();
    const auto filter = args.filter();
    return decode<Part>(kind, list(database, kind, filter, filter ? ALL_ROWS : args.usual_limit()));
}

}
