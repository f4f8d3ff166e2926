#pragma once

#include "core/listing.h"
#include "core/records/assets.h"

namespace vellamor::assets
{

Asset get(Queries& database, const std::string& id);
std::vector<Asset> list(Queries& database, const StoreListArgs& args);

}
