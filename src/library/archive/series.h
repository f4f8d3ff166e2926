#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::library
{

// Projects of one editorial line under a common name.
struct Series {
    std::string id;
    std::string line_id;
    std::string name;
    std::string description;
    std::string created_at;
};
RECORD(Series, id, line_id, name, description, created_at)

// By name, of one line or of all.
std::vector<Series> list_series(Queries& database, const std::optional<std::string>& line_id);

void register_series(Router& router);

}
