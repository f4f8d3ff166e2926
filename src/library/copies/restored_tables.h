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

// Replaces what is stored by what the other database holds, which has the same tables: all of it or nothing.
// What belongs to this computer stays: its tasks, logs and permissions. What is to be done before that comes
// first, when nobody else can write any more.
RestoredTables restore_tables(AppContext& context, const std::filesystem::path& database,
                              const std::function<void(Transaction&)>& first);

}
