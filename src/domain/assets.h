#pragma once

#include "core/context.h"
#include "core/store/listing.h"
#include "domain/records/assets.h"

namespace vellamor::assets
{

// Enters a file, or changes what is known of it. Without an id it gets one. Returns what was stored, and is
// announced once it is committed.
Asset save(AppContext& context, Transaction& transaction, Asset asset);

Asset get(Queries& database, const std::string& id);
std::vector<Asset> list(Queries& database, const StoreListArgs& args);

}
