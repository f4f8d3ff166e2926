#pragma once

#include "core/store/database.h"

namespace vellamor
{

struct Migration {
    std::int64_t version;
    std::string_view name;
    std::string_view sql;
};

// The files of src/core/store/migrations, in order. A shipped one is never changed, not even in a comment:
// databases remember its checksum. A change of schema is a new file.
std::span<const Migration> migrations();

void migrate(Database& database, std::span<const Migration> set = migrations());

}
