#include "media/edls/merge.h"

#include "core/json.h"
#include "domain/timeline/edits.h"

#include <boost/json.hpp>

namespace vellamor::media
{

namespace
{

using boost::json::array;
using boost::json::object;

const Json* id_of(const Json& value)
{
    return value.is_object() ? value.get_object().if_contains("id") : nullptr;
}

bool have_ids(const Json& list)
{
    return list.is_array() && std::ranges::all_of(list.get_array(), id_of);
}

const Json* find(const array& list, const Json& id)
{
    const auto found = std::ranges::find_if(list, [&](const Json& value) { return *id_of(value) == id; });
    return found == list.end() ? nullptr : &*found;
}

Json merge(const Json& base, const Json& mine, const Json& theirs);

// What one of them has taken out is gone, unless the other has changed it.
Json merge_by_id(const array& base, const array& mine, const array& theirs)
{
    array merged;
    for (const Json& value : mine) {
        const Json* old = find(base, *id_of(value));
        const Json* other = find(theirs, *id_of(value));
        if (old && other)
            merged.push_back(merge(*old, value, *other));
        else if (!old || *old != value)
            merged.push_back(value);
    }
    for (const Json& value : theirs) {
        const Json* old = find(base, *id_of(value));
        if (!find(mine, *id_of(value)) && (!old || *old != value))
            merged.push_back(value);
    }
    return merged;
}

Json merge(const Json& base, const Json& mine, const Json& theirs)
{
    if (mine == base)
        return theirs;
    if (theirs == base)
        return mine;
    if (have_ids(base) && have_ids(mine) && have_ids(theirs))
        return merge_by_id(base.get_array(), mine.get_array(), theirs.get_array());
    // An item is one thing: parts of two could not be shown together.
    if (!base.is_object() || !(base.get_object().contains("tracks") || base.get_object().contains("items")))
        return mine;
    object merged = mine.get_object();
    for (auto& [name, value] : merged) {
        const Json* old = base.get_object().if_contains(name);
        const Json* other = theirs.get_object().if_contains(name);
        if (old && other)
            value = merge(*old, value, *other);
    }
    return merged;
}

}

EditDecisionList merge_lists(const EditDecisionList& base, const EditDecisionList& mine,
                             const EditDecisionList& theirs)
{
    const auto read = [](const EditDecisionList& edl) { return parse_json(to_json(edl)); };
    auto merged = from_value<EditDecisionList>(merge(read(base), read(mine), read(theirs)));
    for (EdlTrack& track : merged.tracks)
        timeline::sort_items(track);
    return merged;
}

}
