#include "media/edls/merge.h"

#include "domain/merge.h"
#include "domain/timeline/edits.h"

#include <boost/json.hpp>

namespace vellamor::media
{

EditDecisionList merge_lists(const EditDecisionList& base, const EditDecisionList& mine,
                             const EditDecisionList& theirs)
{
    // An item is one thing: parts of two could not be shown together.
    const MergeRules rules = {.can_be_mixed = [](const Json& value) {
        return value.get_object().contains("tracks") || value.get_object().contains("items");
    }};
    EditDecisionList merged = join_changes(base, mine, theirs, rules);
    for (EdlTrack& track : merged.tracks)
        timeline::sort_items(track);
    return merged;
}

}
