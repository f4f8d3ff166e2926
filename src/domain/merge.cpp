#include "domain/merge.h"

#include <boost/json.hpp>

#include <algorithm>

namespace vellamor
{

namespace
{

using boost::json::array;
using boost::json::object;

const Json NOTHING;

const Json& member(const Json& value, std::string_view name)
{
    const Json* found = value.is_object() ? value.get_object().if_contains(name) : nullptr;
    return found ? *found : NOTHING;
}

bool is_named_list(const Json& list)
{
    return list.is_array() && std::ranges::all_of(list.get_array(), [](const Json& item) {
               return member(item, "id").is_string();
           });
}

std::size_t place_of(const array& list, const Json& id)
{
    const auto found = std::ranges::find_if(list, [&](const Json& item) { return member(item, "id") == id; });
    return static_cast<std::size_t>(found - list.begin());
}

const Json& find(const array& list, const Json& id)
{
    const std::size_t place = place_of(list, id);
    return place < list.size() ? list[place] : NOTHING;
}

array ids(const array& list)
{
    array ids;
    for (const Json& item : list)
        ids.push_back(member(item, "id"));
    return ids;
}

array merge_lists(const array& base, const array& mine, const array& theirs, const MergeRules& rules)
{
    array merged;
    for (const Json& item : mine) {
        const Json& id = member(item, "id");
        const Json& old = find(base, id);
        // What one has deleted goes, unless the other has worked on it.
        if (const Json& other = find(theirs, id); !other.is_null())
            merged.push_back(merge_changes(old, item, other, rules));
        else if (old != item)
            merged.push_back(item);
    }
    for (std::size_t index = 0; index < theirs.size(); ++index) {
        const Json& id = member(theirs[index], "id");
        if (!find(mine, id).is_null() || find(base, id) == theirs[index])
            continue;
        const std::size_t before =
            index == 0 ? merged.size() : place_of(merged, member(theirs[index - 1], "id"));
        const std::size_t place = before == merged.size() ? 0 : before + 1;
        merged.insert(merged.begin() + static_cast<std::ptrdiff_t>(place), theirs[index]);
    }
    // An order that only the others have changed is theirs.
    if (ids(base) == ids(mine) && ids(base) != ids(theirs))
        std::ranges::stable_sort(merged, {},
                                 [&](const Json& item) { return place_of(theirs, member(item, "id")); });
    return merged;
}

}

Json merge_changes(const Json& base, const Json& mine, const Json& theirs, const MergeRules& rules)
{
    if (base == theirs || mine == theirs)
        return mine;
    if (base == mine)
        return theirs;
    if (is_named_list(mine) && is_named_list(theirs) && (base.is_null() || is_named_list(base)))
        return merge_lists(base.is_null() ? array() : base.get_array(), mine.get_array(), theirs.get_array(),
                           rules);
    if (!mine.is_object() || !theirs.is_object() || !rules.can_be_mixed(mine)) {
        if (theirs.is_string())
            rules.on_loss(theirs);
        return mine;
    }
    object merged = theirs.get_object();
    for (const auto& [name, value] : mine.get_object())
        merged[name] = merge_changes(member(base, name), value, member(theirs, name), rules);
    return merged;
}

}
