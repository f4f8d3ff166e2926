#pragma once

#include "core/describe.h"
#include "core/store/documents.h"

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

// The record as it is stored now becomes its next version.
void keep_version(Transaction& transaction, const DocumentKind& kind, const std::string& id,
                  std::string_view summary);
// Newest first.
std::vector<HistoryEntry> history(Queries& database, std::string_view entity_type, const std::string& id);
std::optional<HistoryEntry> newest_version(Queries& database, std::string_view entity_type,
                                           const std::string& id);
Json history_version(Queries& database, std::string_view entity_type, const std::string& id,
                     std::uint32_t version);

template <Record T>
void keep_version(Transaction& transaction, const std::string& id, std::string_view summary)
{
    keep_version(transaction, kind_of<T>(), id, summary);
}

template <Record T>
T history_version(Queries& database, std::string_view entity_type, const std::string& id,
                  std::uint32_t version)
{
    return from_value<T>(history_version(database, entity_type, id, version));
}

}
