#pragma once

#include "domain/records/edls.h"

#include <map>

namespace vellamor::timeline
{

// Around a crossfade the first picture of an item stands still before its start, and the last one after its
// end, since what was recorded there isn't part of the piece.
struct StillTime {
    std::int64_t before = 0;
    std::int64_t after = 0;
};

// By the items' ids, of those that a crossfade joins. The page works it out in the same way
// (ui/src/views/montaje/list); cases.json holds both to it.
std::map<std::string, StillTime> crossfades(const EditDecisionList& edl);

}
