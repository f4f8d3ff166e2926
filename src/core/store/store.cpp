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

std::vector<Cell> document_row(const DocumentKind& kind, const void* record, const Json& id)
{
    std::vector<Cell> row = {{"id", id}};
    for (const std::string_view key : kind.keys)
        row.push_back({key, cell_of(kind, record, key)});
    std::string data;
    kind.record.write(data, record);
    const std::string now = now_rfc3339();
    row.push_back({"data", Json(data)});
    row.push_back({"created_at", Json(now)});
    row.push_back({"updated_at", Json(now)});
    return row;
}

std::vector<Cell> columns_of(const DocumentKind& kind, const void* record)
{
    std::vector<Cell> row;
    for (const Member& member : kind.record.members())
        row.push_back({member.name, member.name == "updated_at" ? Json(now_rfc3339())
                                                                : member.type->cell(member.in(record))});
    return row;
}

}

std::string columns_as_json(const RecordType& record)
{
    std::vector<std::string> members;
    for (const Member& member : record.members()) {
        std::string value = fmt::format("\"{}\"", member.name);
        // One that can't be read is no reason to hide the row.
        if (member.type->is_structured())
            value = fmt::format("iif(json_valid({0}), json({0}), json('[]'))", value);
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
    projects::unindex(transaction, to_text(kind.entity), id);
    if (transaction.execute(fmt::format("DELETE FROM {} WHERE id = ?", kind.table), id) == 0)
        return false;
    transaction.after_commit([&context, &kind, id] { entity_changed(context.events, kind.entity, id); });
    return true;
}

std::optional<std::string> find(Queries& database, const DocumentKind& kind, const std::string& id)
{
    return database.query_first<std::string>(
        fmt::format("SELECT {} FROM {} WHERE id = ?", kind.body, kind.table), id);
}

std::vector<std::string> list(Queries& database, const DocumentKind& kind,
                              const std::optional<Filter>& filter, std::int64_t limit)
{
    return list_rows<std::string>(database,
                                  {.columns = kind.body,
                                   .table = kind.table,
                                   .keys = kind.keys,
                                   .refusal = fmt::format("clave no indexada en {}", kind.table)},
                                  filter, limit);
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
