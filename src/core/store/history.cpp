#include "core/store/history.h"

#include "core/error.h"
#include "core/id.h"
#include "core/time.h"

namespace vellamor::store
{

std::int64_t record_history(Transaction& transaction, std::string_view entity_type, const std::string& id,
                            std::string_view summary, const RecordType& type, const void* record)
{
    const auto version = transaction.query_first<std::int64_t>(
        "SELECT COALESCE(MAX(version), 0) + 1 FROM entity_history WHERE entity_type = ? AND entity_id = ?",
        entity_type, id);
    std::string snapshot;
    type.write(snapshot, record);
    transaction.execute("INSERT INTO entity_history (id, entity_type, entity_id, version, summary, snapshot, "
                        "created_at) VALUES (?, ?, ?, ?, ?, ?, ?)",
                        new_id(), entity_type, id, *version, summary, snapshot, now_rfc3339());
    return *version;
}

std::vector<HistoryEntry> history(Queries& database, std::string_view entity_type, const std::string& id)
{
    return database.query<HistoryEntry>("SELECT version, summary, created_at FROM entity_history WHERE "
                                        "entity_type = ? AND entity_id = ? ORDER BY version DESC",
                                        entity_type, id);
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
