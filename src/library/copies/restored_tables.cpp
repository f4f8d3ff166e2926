#include "library/copies/restored_tables.h"

#include "core/error.h"
#include "library/copies/restored_settings.h"

#include <fmt/format.h>

#include <set>

namespace vellamor::library
{

namespace
{

struct Table {
    std::string name;
    bool is_virtual = false;
};
RECORD(Table, name, is_virtual)

// The inner tables of the search index are SQLite's own: they follow when the index is filled.
std::vector<Table> tables_to_restore(Transaction& transaction)
{
    return transaction.query<Table>("SELECT name, type = 'virtual' AS is_virtual FROM pragma_table_list "
                                    "WHERE schema = 'main' AND type IN "
                                    "('table', 'virtual') AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' AND "
                                    "name NOT IN ('schema_migrations', "
                                    "'settings', 'jobs', 'audit_events', 'egress_log', 'consent_decisions')");
}

std::string quoted_name(std::string_view name)
{
    std::string text = "\"";
    for (const char letter : name)
        text += letter == '"' ? std::string("\"\"") : std::string(1, letter);
    return text + '"';
}

std::int64_t fill(Transaction& transaction, const Table& table)
{
    std::vector<std::string> columns;
    // Texts are found in the index by their row.
    if (table.is_virtual)
        columns.emplace_back("rowid");
    for (const std::string& name :
         transaction.query<std::string>("SELECT name FROM pragma_table_info(?)", table.name))
        columns.push_back(quoted_name(name));
    return transaction.execute(fmt::format("INSERT INTO main.{0} ({1}) SELECT {1} FROM copy.{0}",
                                           quoted_name(table.name), fmt::join(columns, ", ")));
}

}

void require_own_tables(Queries& copy, Queries& database)
{
    // What SQL does by itself, or shows instead of what is stored, would be somebody else's program.
    constexpr std::string_view TABLES =
        "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\'";
    std::set<std::string> known;
    for (std::string& name : database.query<std::string>(TABLES))
        known.insert(std::move(name));
    auto foreign =
        copy.query<std::string>("SELECT name FROM sqlite_schema WHERE type NOT IN ('table', 'index')");
    for (std::string& name : copy.query<std::string>(TABLES))
        if (!known.contains(name))
            foreign.push_back(std::move(name));
    if (!foreign.empty())
        throw AppError(ErrorCode::INTEGRITY,
                       "La copia contiene algo que Vellamor no ha puesto en ella, y no se ha restaurado.")
            .with_detail(fmt::format("{}", fmt::join(foreign, ", ")))
            .with_recovery("Usa otra copia, y no abras esta si no sabes de dónde viene.");
}

RestoredTables restore_tables(AppContext& context, const std::filesystem::path& file,
                              const std::function<void(Transaction&)>& first)
{
    OwnConnection connection(context.database);
    // A table that is emptied would otherwise take with it all that refers to its rows.
    connection.execute("PRAGMA foreign_keys = OFF");
    connection.execute("ATTACH ? AS copy", file.string());
    return connection.write([&](Transaction& transaction) {
        first(transaction);
        const auto tables = tables_to_restore(transaction);
        for (const Table& table : tables)
            transaction.execute(fmt::format("DELETE FROM main.{}", quoted_name(table.name)));
        RestoredTables restored = {.tables = static_cast<std::uint32_t>(tables.size())};
        for (const Table& table : tables)
            restored.rows += fill(transaction, table);
        restore_settings(transaction);
        if (const auto table =
                transaction.query_first<std::string>("SELECT \"table\" FROM pragma_foreign_key_check"))
            throw AppError(ErrorCode::INTEGRITY, "La copia contiene referencias rotas y no se ha restaurado.")
                .with_detail(*table);
        transaction.after_commit([&context] { everything_changed(context.events); });
        return restored;
    });
}

}
