#pragma once

#include "core/store/history.h"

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

// The same for records, and for lists of them.
template <class T>
T join_changes(const T& base, const T& mine, const T& theirs, const MergeRules& rules = {})
{
    const auto read = [](const T& value) { return parse_json(to_json(value)); };
    return from_value<T>(merge_changes(read(base), read(mine), read(theirs), rules));
}

// For a stored record whose versions are kept: what had to be left out of theirs stays as one. So does all of
// it where nobody knows any more what both began with.
template <class T>
T join_changes(Transaction& transaction, const store::DocumentKind& kind, const std::string& id,
               const std::optional<T>& base, const T& mine, const T& theirs)
{
    bool is_whole = base.has_value();
    const MergeRules rules = {.on_loss = [&](const Json&) { is_whole = false; }};
    T joined = base ? join_changes(*base, mine, theirs, rules) : mine;
    if (!is_whole)
        store::keep_replaced(transaction, kind, id, "Lo escrito en otra ventana");
    return joined;
}

}
