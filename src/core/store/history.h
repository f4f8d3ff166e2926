#pragma once

#include "core/describe.h"
#include "core/store/database.h"

// The numbered versions of what can be taken back. The component that owns a record decides when a version is
// kept; keep it in the transaction that writes the record.
namespace vellamor::store
{

struct HistoryEntry {
    std::uint32_t version = 0;
    std::string summary;
    std::string created_at;
};
RECORD(HistoryEntry, version, summary, created_at)

// Returns the number of the version: one more than the last of the same entity.
std::int64_t record_history(Transaction& transaction, std::string_view entity_type, const std::string& id,
                            std::string_view summary, const RecordType& type, const void* record);
// Newest first.
std::vector<HistoryEntry> history(Queries& database, std::string_view entity_type, const std::string& id);
Json history_version(Queries& database, std::string_view entity_type, const std::string& id,
                     std::uint32_t version);

template <Record T>
std::int64_t record_history(Transaction& transaction, std::string_view entity_type, const std::string& id,
                            std::string_view summary, const T& record)
{
    return record_history(transaction, entity_type, id, summary, description<T>, &record);
}

template <Record T>
T history_version(Queries& database, std::string_view entity_type, const std::string& id,
                  std::uint32_t version)
{
    return from_value<T>(history_version(database, entity_type, id, version));
}

}
