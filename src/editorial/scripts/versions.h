#pragma once

#include "core/context.h"
#include "editorial/scripts/differences.h"

namespace vellamor::editorial
{

// Keeps the script as it stands, under words that the user finds again.
Script snapshot(AppContext& context, Transaction& transaction, const std::string& id,
                std::string_view summary);

// As a new draft. What it replaces is kept as a version of its own.
Script restore_version(AppContext& context, Transaction& transaction, const std::string& id,
                       std::uint32_t version);

struct ScriptDiffArgs {
    std::string id;
    std::uint32_t from_version = 0;
    std::optional<std::uint32_t> to_version;
};
RECORD(ScriptDiffArgs, id, from_version, to_version)

// A version with a later one, or with the script as it stands.
ScriptDiff compare_versions(AppContext& context, const ScriptDiffArgs& args);

}
