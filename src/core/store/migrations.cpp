#include "core/store/migrations.h"

#include "core/error.h"
#include "core/hash.h"

#include <fmt/format.h>

#include <ranges>

namespace vellamor
{

namespace
{

struct Applied {
    std::int64_t version = 0;
    bool success = false;
    std::string checksum;
};
RECORD(Applied, version, success, checksum)

std::runtime_error failure(std::int64_t version, std::string_view cause)
{
    return std::runtime_error(fmt::format("migración {}: {}", version, cause));
}

// Where the disk is full, can't be written on or fails, that is what has to be said.
void require_working_disk(const std::exception& cause)
{
    AppError error = to_app_error(cause);
    if (error.code == ErrorCode::DISK_FULL || error.code == ErrorCode::IO ||
        error.code == ErrorCode::PERMISSION_DENIED)
        throw AppError(std::move(error));
}

std::string description_of(const Migration& migration)
{
    std::string text(migration.name);
    std::ranges::replace(text, '_', ' ');
    return text;
}

void require_whole_references(Transaction& transaction, std::int64_t version)
{
    if (const auto table =
            transaction.query_first<std::string>("SELECT \"table\" FROM pragma_foreign_key_check"))
        throw failure(version, fmt::format("deja referencias rotas en {}", *table));
}

void apply(Writer& database, const Migration& migration)
{
    const auto start = std::chrono::steady_clock::now();
    database.write([&](Transaction& transaction) {
        try {
            transaction.execute_script(migration.sql);
        } catch (const std::exception& cause) {
            require_working_disk(cause);
            throw failure(migration.version, cause.what());
        }
        require_whole_references(transaction, migration.version);
        transaction.execute(
            fmt::format("INSERT INTO schema_migrations (version, description, success, checksum, "
                        "execution_time) VALUES (?, ?, 1, X'{}', -1)",
                        sha384(migration.sql)),
            migration.version, description_of(migration));
    });
    const std::chrono::nanoseconds taken = std::chrono::steady_clock::now() - start;
    database.execute("UPDATE schema_migrations SET execution_time = ? WHERE version = ?", taken.count(),
                     migration.version);
}

void apply_missing(Writer& database, std::span<const Migration> set)
{
    database.execute(
        "CREATE TABLE IF NOT EXISTS schema_migrations (version BIGINT PRIMARY KEY, description TEXT NOT "
        "NULL, installed_on TIMESTAMP NOT NULL DEFAULT CURRENT_TIMESTAMP, success BOOLEAN NOT NULL, "
        "checksum BLOB NOT NULL, execution_time BIGINT NOT NULL)");
    std::map<std::int64_t, Applied> applied;
    for (auto& row : database.query<Applied>("SELECT version, success, lower(hex(checksum)) AS checksum FROM "
                                             "schema_migrations ORDER BY version")) {
        if (!row.success)
            throw failure(row.version, "quedó a medias");
        if (std::ranges::find(set, row.version, &Migration::version) == set.end())
            throw failure(row.version, "la base de datos es de una versión posterior del programa");
        applied.emplace(row.version, std::move(row));
    }
    for (const Migration& migration : set) {
        const auto known = applied.find(migration.version);
        if (known == applied.end())
            apply(database, migration);
        else if (known->second.checksum != sha384(migration.sql))
            throw failure(migration.version, "ha cambiado después de aplicarse");
    }
}

}

void migrate(Database& database, std::span<const Migration> set)
{
    try {
        // A table that is made anew would otherwise take with it all that refers to its rows.
        OwnConnection connection(database);
        connection.execute("PRAGMA foreign_keys = OFF");
        apply_missing(connection, set);
    } catch (const std::exception& cause) {
        require_working_disk(cause);
        throw AppError(ErrorCode::DATABASE, "No se han podido aplicar las migraciones de la base de datos.")
            .with_detail(cause.what());
    }
}

}
