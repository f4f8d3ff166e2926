#include "core/store/store.h"

#include "core/store/document_kind.h"
#include "core/time.h"

#include <fmt/format.h>

namespace vellamor::store
{

namespace
{

Json cell_of(const DocumentKind& kind, const void* record, std::string_view name)
{
    const auto members = kind.record.members();
    const auto member = std::ranges::find(members, name, &Member::name);
    return member->type->cell(member->in(record));
}

// The record's own moment, where it has one: the column and the record say the same.
Json time_of_making(const DocumentKind& kind, const void* record, const Json& now)
{
    const auto members = kind.record.members();
    const auto own = std::ranges::find(members, "created_at", &Member::name);
    const Json moment = own == members.end() ? Json() : own->type->cell(own->in(record));
    return moment.is_string() && !moment.get_string().empty() ? moment : now;
}

std::vector<Cell> document_row(const DocumentKind& kind, const void* record, const Json& id)
{
    std::vector<Cell> row = {{"id", id}};
    for (const std::string_view key : kind.keys)
        row.push_back({key, cell_of(kind, record, key)});
    std::string data;
    kind.record.write(data, record);
    const Json now(now_rfc3339());
    row.push_back({"data", Json(data)});
    row.push_back({"created_at", time_of_making(kind, record, now)});
    row.push_back({"updated_at", now});
    return row;
}

std::vector<Cell> columns_of(const DocumentKind& kind, const void* record)
{
    std::vector<Cell> row;
    const Json now(now_rfc3339());
    for (const Member& member : kind.record.members()) {
        row.push_back({member.name, member.name == "updated_at"   ? now
                                    : member.name == "created_at" ? time_of_making(kind, record, now)
                                                                  : member.type->cell(member.in(record))});
    }
    return row;
}

// One that can't be read is no reason to hide the row.
std::string readable_list(std::string_view column)
{
    return fmt::format("iif(json_valid({0}) AND json_type({0}) = 'array' AND NOT EXISTS (SELECT 1 FROM "
                       "json_each({0}) WHERE type <> 'text'), json({0}), json('[]'))",
                       column);
}

// The records of the other kind that this one is the owner of.
std::vector<std::string> owned(Transaction& transaction, const DocumentKind& other, const DocumentKind& kind,
                               const std::string& id)
{
    std::vector<std::string> found;
    std::string unowned;
    for (const Owner& owner : other.belongs_to) {
        if (!owner.kind || *owner.kind == kind.entity) {
            auto ids = transaction.query<std::string>(
                fmt::format("SELECT id FROM {} WHERE {} = ?{}", other.table, owner.key, unowned), id);
            std::ranges::move(ids, std::back_inserter(found));
        }
        unowned += fmt::format(" AND {} IS NULL", owner.key);
    }
    return found;
}

}

static void remove_detail(Transaction& transaction, const DocumentKind& kind, const Detail& detail,
                          const std::string& id)
{
    if (!detail.named_by.empty())
        transaction.execute(
            fmt::format("DELETE FROM {0} WHERE {1} = (SELECT {2} FROM {3} WHERE id = ?1) AND NOT EXISTS "
                        "(SELECT 1 FROM {3} AS other WHERE other.{2} = {0}.{1} AND other.id <> ?1)",
                        detail.table, detail.key, detail.named_by, kind.table),
            id);
    else if (!detail.key.empty())
        transaction.execute(fmt::format("DELETE FROM {} WHERE {} = ?", detail.table, detail.key), id);
}

std::string columns_as_json(const RecordType& record)
{
    std::vector<std::string> members;
    for (const Member& member : record.members()) {
        // A name between quotation marks would be taken for a text where the table has no such column.
        std::string value = fmt::format("[{}]", member.name);
        if (member.type == &description<std::vector<std::string>>)
            value = readable_list(value);
        else if (member.type->is_structured())
            value = fmt::format("json({})", value);
        else if (member.type == &description<bool>)
            value = fmt::format("json(iif({}, 'true', 'false'))", value);
        members.push_back(fmt::format("'{}', {}", member.name, value));
    }
    return fmt::format("json_object({})", fmt::join(members, ", "));
}

void save(AppContext& context, Transaction& transaction, const DocumentKind& kind, const void* record)
{
    const Json id = cell_of(kind, record, kind.id);
    transaction.insert_or_update(kind.table, kind.body == "data" ? document_row(kind, record, id)
                                                                 : columns_of(kind, record));

    const std::string id_text(id.as_string());
    if (kind.index_entry)
        projects::reindex(transaction, to_text(kind.entity), id_text, kind.index_entry(record));
    transaction.after_commit(
        [&context, &kind, id_text] { entity_changed(context.events, kind.entity, id_text); });
}

bool remove(AppContext& context, Transaction& transaction, const DocumentKind& kind, const std::string& id)
{
    const std::string_view type = to_text(kind.entity);
    projects::unindex(transaction, type, id);
    if (!transaction.query_first<std::string>(fmt::format("SELECT id FROM {} WHERE id = ?", kind.table), id))
        return false;
    for (const DocumentKind* other : document_kinds())
        for (const std::string& part : owned(transaction, *other, kind, id))
            remove(context, transaction, *other, part);
    for (const Detail& detail : kind.details)
        remove_detail(transaction, kind, detail, id);
    // Old versions name the same people as the last one.
    for (const std::string_view table : {"entity_history", "replaced_states"})
        transaction.execute(fmt::format("DELETE FROM {} WHERE entity_type = ? AND entity_id = ?", table),
                            type, id);
    transaction.execute(fmt::format("DELETE FROM {} WHERE id = ?", kind.table), id);
    transaction.after_commit([&context, &kind, id] { entity_changed(context.events, kind.entity, id); });
    return true;
}

std::optional<std::string> find(Queries& database, const DocumentKind& kind, const std::string& id)
{
    return database.query_first<std::string>(
        fmt::format("SELECT {} FROM {} WHERE id = ? AND {}", kind.body, kind.table, shown(kind)), id);
}

Listing listing_of(const DocumentKind& kind, std::string_view columns)
{
    return {.columns = columns,
            .table = kind.table,
            .keys = kind.keys,
            .time = kind.time,
            .shown = shown(kind),
            .refusal = fmt::format("clave no indexada en {}", kind.table)};
}

std::vector<std::string> list(Queries& database, const DocumentKind& kind,
                              const std::optional<Filter>& filter, std::int64_t limit)
{
    return list_rows<std::string>(database, listing_of(kind, kind.body), filter, limit);
}

void decode(const DocumentKind& kind, const RecordType& type, const std::string& data, void* record)
{
    try {
        type.read(parse_json(data), record);
    } catch (const JsonError& cause) {
        throw AppError(ErrorCode::INTEGRITY, "Un registro guardado no tiene el formato esperado.")
            .with_detail(fmt::format("{}: {}", kind.table, cause.what()));
    }
}

}
