#pragma once

#include "core/records/assets.h"
#include "core/store/listing.h"

namespace vellamor::assets
{

Asset get(Queries& database, const std::string& id);
std::vector<Asset> list(Queries& database, const StoreListArgs& args);

}
