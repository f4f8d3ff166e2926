#include "core/store/history.h"

#include "core/error.h"
#include "core/id.h"
#include "core/time.h"

#include <fmt/format.h>

namespace vellamor::store
{

namespace
{

constexpr std::string_view NEWEST_FIRST = "SELECT version, summary, created_at FROM entity_history WHERE "
                                          "entity_type = ? AND entity_id = ? ORDER BY version DESC";

}

void keep_version(Transaction& transaction, const DocumentKind& kind, const std::string& id,
                  std::string_view summary)
{
    const std::string_view type = to_text(kind.entity);
    const auto last = transaction.query_first<std::int64_t>(
        "SELECT COALESCE(MAX(version), 0) FROM entity_history WHERE entity_type = ? AND entity_id = ?", type,
        id);
    if (transaction.execute(fmt::format("INSERT INTO entity_history (id, entity_type, entity_id, version, "
                                        "summary, snapshot, created_at) "
                                        "SELECT ?, ?, id, ?, ?, {}, ? FROM {} WHERE id = ?",
                                        kind.body, kind.table),
                            new_id(), type, *last + 1, summary, now_rfc3339(), id) == 0)
        throw AppError::not_found(type);
}

std::vector<HistoryEntry> history(Queries& database, std::string_view entity_type, const std::string& id)
{
    return database.query<HistoryEntry>(NEWEST_FIRST, entity_type, id);
}

std::optional<HistoryEntry> newest_version(Queries& database, std::string_view entity_type,
                                           const std::string& id)
{
    return database.query_first<HistoryEntry>(fmt::format("{} LIMIT 1", NEWEST_FIRST), entity_type, id);
}

Json history_version(Queries& database, std::string_view entity_type, const std::string& id,
                     std::uint32_t version)
{
    const auto snapshot = database.query_first<Json>(
        "SELECT snapshot FROM entity_history WHERE entity_type = ? AND entity_id = ? AND version = ?",
        entity_type, id, version);
    if (!snapshot)
        throw AppError::not_found("versión");
    return *snapshot;
}

}
