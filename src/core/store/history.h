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

// The record as it is stored now becomes its next version. Returns the number.
std::int64_t keep_version(Transaction& transaction, const DocumentKind& kind, const std::string& id,
                          std::string_view summary);
// For what is stored otherwise than as a document. The snapshot is JSON text.
void keep_version(Transaction& transaction, EntityKind entity, const std::string& id,
                  std::string_view summary, std::string_view snapshot);
// Newest first.
std::vector<HistoryEntry> history(Queries& database, std::string_view entity_type, const std::string& id);
std::optional<HistoryEntry> newest_version(Queries& database, std::string_view entity_type,
                                           const std::string& id);
Json history_version(Queries& database, std::string_view entity_type, const std::string& id,
                     std::uint32_t version);

// Whether the newest version is some minutes old: typing for an hour makes a dozen versions, not a thousand.
bool is_version_due(Queries& database, const DocumentKind& kind, const std::string& id);
// The record as it is stored now becomes a version, unless the newest one is the same. Returns the number of
// that which is.
std::int64_t keep_replaced(Transaction& transaction, const DocumentKind& kind, const std::string& id,
                           std::string_view summary);

// For long texts, which are otherwise read and copied once more.
struct KnownState {
    // What tells the stored record from all that it was before.
    std::string stamp;
    // That which is the same.
    std::optional<std::int64_t> version;
};

// To be called before a record is changed. Whoever was editing it finds for some time what he had before him,
// whether or not it became a version: by its stamp, which is its member updated_at unless the caller gives
// another.
void remember_replaced(Transaction& transaction, const DocumentKind& kind, const std::string& id,
                       const std::optional<KnownState>& known = std::nullopt);
std::optional<Json> replaced_state(Queries& database, const DocumentKind& kind, const std::string& id,
                                   const std::string& stamp);

template <Record T>
std::optional<T> replaced_state(Queries& database, const std::string& id, const std::string& stamp)
{
    const auto state = replaced_state(database, kind_of<T>(), id, stamp);
    return state ? std::optional(from_value<T>(*state)) : std::nullopt;
}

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
