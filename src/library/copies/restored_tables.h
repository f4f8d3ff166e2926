#pragma once

#include "core/context.h"

#include <filesystem>

namespace vellamor::library
{

struct RestoredTables {
    std::uint32_t tables = 0;
    std::int64_t rows = 0;
};

// Replaces what is stored by what the copy's database holds: all of it or nothing. What belongs to this
// computer stays: its tasks, logs and permissions, and the folders of its projects.
RestoredTables restore_tables(AppContext& context, const std::filesystem::path& database);

}
