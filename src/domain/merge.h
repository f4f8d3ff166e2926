#pragma once

#include "core/json.h"

#include <functional>

namespace vellamor
{

struct MergeRules {
    // Whether an object can have members of both. Else it is taken from one of them.
    std::function<bool(const Json& value)> can_be_mixed = [](const Json&) { return true; };
    // Told of each text that both have changed, of which the other's is left out.
    std::function<void(const Json& theirs)> on_loss = [](const Json&) {};
};

// What two have made of the same record, put together: whatever only one of them has changed is kept. Where
// both have changed the same, mine counts. Items of a list are told apart by their ids. The page does so too,
// in hooks/merge.ts; merge_cases.json is for both.
Json merge_changes(const Json& base, const Json& mine, const Json& theirs, const MergeRules& rules = {});

}
