#include "core/store/history.h"

#include "core/error.h"
#include "core/id.h"
#include "core/time.h"

#include <fmt/format.h>

namespace vellamor::store
{

namespace
{

constexpr std::chrono::seconds BETWEEN_VERSIONS{300};
constexpr std::chrono::hours REMEMBERED{24};
constexpr int MOST_REMEMBERED = 20;
// Of however many saves that come at once, each finds what it began with.
constexpr std::chrono::seconds ALWAYS_REMEMBERED{30};

constexpr std::string_view NEWEST_FIRST = "SELECT version, summary, created_at FROM entity_history WHERE "
                                          "entity_type = ? AND entity_id = ? ORDER BY version DESC";

std::int64_t next_version(Transaction& transaction, std::string_view type, const std::string& id)
{
    return 1 + *transaction.query_first<std::int64_t>("SELECT COALESCE(MAX(version), 0) FROM entity_history "
                                                      "WHERE entity_type = ? AND entity_id = ?",
                                                      type, id);
}

}

std::int64_t keep_version(Transaction& transaction, const DocumentKind& kind, const std::string& id,
                          std::string_view summary)
{
    const std::string_view type = to_text(kind.entity);
    const std::int64_t version = next_version(transaction, type, id);
    if (transaction.execute(fmt::format("INSERT INTO entity_history (id, entity_type, entity_id, version, "
                                        "summary, snapshot, created_at) "
                                        "SELECT ?, ?, id, ?, ?, {}, ? FROM {} WHERE id = ?",
                                        kind.body, kind.table),
                            new_id(), type, version, summary, now_rfc3339(), id) == 0)
        throw AppError::not_found(kind.called);
    return version;
}

void keep_version(Transaction& transaction, EntityKind entity, const std::string& id,
                  std::string_view summary, std::string_view snapshot)
{
    const std::string_view type = to_text(entity);
    transaction.execute("INSERT INTO entity_history (id, entity_type, entity_id, version, summary, snapshot, "
                        "created_at) VALUES (?, ?, ?, ?, ?, ?, ?)",
                        new_id(), type, id, next_version(transaction, type, id), summary, snapshot,
                        now_rfc3339());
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

bool is_version_due(Queries& database, const DocumentKind& kind, const std::string& id)
{
    const auto newest = newest_version(database, to_text(kind.entity), id);
    const auto now = std::chrono::system_clock::now();
    return !newest || newest->created_at <= to_rfc3339(now - BETWEEN_VERSIONS) ||
           newest->created_at > to_rfc3339(now);
}

std::int64_t keep_replaced(Transaction& transaction, const DocumentKind& kind, const std::string& id,
                           std::string_view summary)
{
    // As texts: to look into them takes many times as long.
    const auto same = transaction.query_first<std::int64_t>(
        fmt::format("SELECT version FROM (SELECT version, snapshot FROM entity_history WHERE entity_type = ? "
                    "AND entity_id = ? ORDER BY version DESC LIMIT 1) WHERE snapshot = (SELECT {} FROM {} "
                    "WHERE id = ?)",
                    kind.body, kind.table),
        to_text(kind.entity), id, id);
    return same ? *same : keep_version(transaction, kind, id, summary);
}

void remember_replaced(Transaction& transaction, const DocumentKind& kind, const std::string& id,
                       const std::optional<KnownState>& known)
{
    const std::string_view type = to_text(kind.entity);
    const auto now = std::chrono::system_clock::now();
    const auto stamp = known ? std::optional(known->stamp) : std::nullopt;
    const auto version = known ? known->version : std::nullopt;
    transaction.execute(
        fmt::format("INSERT OR REPLACE INTO replaced_states (entity_type, entity_id, stamp, replaced_at, "
                    "version, snapshot) SELECT ?, id, coalesce(?, {0} ->> 'updated_at'), ?, ?, {1} FROM {2} "
                    "WHERE id = ?",
                    kind.body, version ? "NULL" : kind.body, kind.table),
        type, stamp, to_rfc3339(now), version, id);
    transaction.execute("DELETE FROM replaced_states WHERE replaced_at < ?", to_rfc3339(now - REMEMBERED));
    transaction.execute(
        "DELETE FROM replaced_states WHERE entity_type = ?1 AND entity_id = ?2 AND replaced_at < ?4 AND "
        "stamp NOT IN (SELECT stamp FROM replaced_states WHERE entity_type = ?1 AND entity_id = ?2 ORDER BY "
        "replaced_at DESC LIMIT ?3)",
        type, id, MOST_REMEMBERED, to_rfc3339(now - ALWAYS_REMEMBERED));
}

std::optional<Json> replaced_state(Queries& database, const DocumentKind& kind, const std::string& id,
                                   const std::string& stamp)
{
    return database.query_first<Json>(
        "SELECT coalesce(snapshot, (SELECT snapshot FROM entity_history AS kept WHERE kept.entity_type = "
        "replaced.entity_type AND kept.entity_id = replaced.entity_id AND kept.version = replaced.version)) "
        "FROM replaced_states AS replaced WHERE entity_type = ? AND entity_id = ? AND stamp = ?",
        to_text(kind.entity), id, stamp);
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
