#include "core/store/store.h"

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

}

void save(AppContext& context, Transaction& transaction, const DocumentKind& kind, const void* record)
{
    const Json id = cell_of(kind, record, kind.id);
    std::vector<Cell> row = {{"id", id}};
    for (const std::string_view key : kind.keys)
        row.push_back({key, cell_of(kind, record, key)});
    std::string data;
    kind.record.write(data, record);
    const std::string now = now_rfc3339();
    row.push_back({"data", Json(data)});
    row.push_back({"created_at", Json(now)});
    row.push_back({"updated_at", Json(now)});
    transaction.insert_or_update(kind.table, row);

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
    return database.query_first<std::string>(fmt::format("SELECT data FROM {} WHERE id = ?", kind.table), id);
}

std::vector<std::string> list(Queries& database, const DocumentKind& kind,
                              const std::optional<Filter>& filter, std::int64_t limit)
{
    return list_rows<std::string>(database,
                                  {.columns = "data",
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
