#pragma once

#include "domain/records/edls.h"

namespace vellamor::media
{

// Of two lists that were both made from a third, one that has the changes of both. Where both have changed
// the same thing, mine counts.
EditDecisionList merge_lists(const EditDecisionList& base, const EditDecisionList& mine,
                             const EditDecisionList& theirs);

}
