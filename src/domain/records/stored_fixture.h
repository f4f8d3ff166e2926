#pragma once

#include "core/files.h"
#include "core/store/migrations.h"
#include "core/text.h"

#include <algorithm>

namespace vellamor
{

// For tests: a database that earlier versions of the program have filled (stored.sql), as this one finds it.
inline void fill_as_before(Database& database)
{
    constexpr std::string_view MARK = "\n-- migration ";
    std::string rows = read_file("src/domain/records/stored.sql");
    for (std::size_t mark = rows.find(MARK); mark != rows.npos;) {
        const std::size_t start = rows.find('\n', mark + 1);
        const std::string version = rows.substr(mark + MARK.size(), start - mark - MARK.size());
        mark = rows.find(MARK, start);
        const auto later =
            std::ranges::upper_bound(migrations(), std::stoll(version), {}, &Migration::version);
        migrate(database, {migrations().begin(), later});
        database.write([&](Transaction& transaction) {
            transaction.execute("PRAGMA defer_foreign_keys = ON");
            transaction.execute_script(std::string_view(rows).substr(start, mark - start));
        });
    }
    migrate(database);
}

}
