#pragma once

#include "core/store/database.h"

#include <map>

namespace vellamor::sessions
{

// The recordings of which only the light copies can be watched now, by their ids, which are the names of the
// copies' folders. Those in the trash too.
std::map<std::string, std::string> only_in_light_copies(Queries& database);

}
