#pragma once

#include "core/store/store.h"
#include "domain/records/scripts.h"

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

// Keeps the script as it stands, under words that the user finds again.
Script snapshot(AppContext& context, Transaction& transaction, const std::string& id,
                std::string_view summary);

// As a new draft. What it replaces is kept as a version of its own.
Script restore_version(AppContext& context, Transaction& transaction, const std::string& id,
                       std::uint32_t version);

void register_versions(Router& router);

}
