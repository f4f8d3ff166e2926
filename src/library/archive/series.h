#pragma once

#include "core/context.h"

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

struct SeriesListArgs {
    std::optional<std::string> line_id;
};
RECORD(SeriesListArgs, line_id)

struct SeriesCreateArgs {
    std::string line_id;
    std::string name;
    std::string description;
};
RECORD(SeriesCreateArgs, line_id, name, DEFAULTED(description))

struct SeriesUpdateArgs {
    std::string id;
    std::string name;
    std::string description;
};
RECORD(SeriesUpdateArgs, id, name, DEFAULTED(description))

Series create_series(AppContext& context, const SeriesCreateArgs& args);
Series update_series(AppContext& context, const SeriesUpdateArgs& args);
// Its projects stay, without a series.
bool delete_series(AppContext& context, const IdArg& args);

}
