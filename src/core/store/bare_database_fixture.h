#pragma once

#include "core/context.h"
#include "core/temporary_folder.h"

#include <sqlite3.h>

// What measurements of the store are compared with.
namespace vellamor
{

// The yardstick: sqlite3 itself, with statements that are prepared once.
class BareStatement
{
public:
    BareStatement(sqlite3* database, const std::string& sql)
    {
        if (sqlite3_prepare_v2(database, sql.c_str(), -1, &statement, nullptr) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(database));
    }

    ~BareStatement() { sqlite3_finalize(statement); }

    std::vector<std::string> run(const std::vector<std::string_view>& values = {})
    {
        int index = 0;
        for (const std::string_view value : values)
            sqlite3_bind_text(statement, ++index, value.data(), static_cast<int>(value.size()),
                              SQLITE_STATIC);
        std::vector<std::string> texts;
        while (sqlite3_step(statement) == SQLITE_ROW)
            for (int column = 0; column < sqlite3_column_count(statement); ++column) {
                const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
                texts.emplace_back(text ? text : "");
            }
        if (sqlite3_reset(statement) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(sqlite3_db_handle(statement)));
        return texts;
    }

private:
    sqlite3_stmt* statement = nullptr;
};

// A new data folder, open in both ways.
struct BenchData {
    TemporaryFolder folder;
    AppContext context{{.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()}};
    std::unique_ptr<sqlite3, decltype(&sqlite3_close)> bare = {open_bare(), sqlite3_close};

    sqlite3* open_bare() const
    {
        sqlite3* database = nullptr;
        sqlite3_open(context.paths.db_path.c_str(), &database);
        sqlite3_exec(database,
                     "PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON; PRAGMA temp_store = MEMORY",
                     nullptr, nullptr, nullptr);
        return database;
    }
};

}
