#pragma once

#include "core/context.h"

#include <filesystem>
#include <functional>

namespace vellamor::library
{

struct RestoredTables {
    std::uint32_t tables = 0;
    std::int64_t rows = 0;
};

// A copy may come from anywhere. Fails when its database holds anything but the tables that the program's own
// has.
void require_own_tables(Queries& copy, Queries& database);

// Replaces what is stored by what the library in the file holds, which has the same tables: all of it or
// nothing. What belongs to this computer stays: its tasks, logs and permissions. What is to be done before
// that comes first, when nobody else can write any more.
RestoredTables restore_tables(AppContext& context, const std::filesystem::path& file,
                              const std::function<void(Transaction&)>& first);

}
