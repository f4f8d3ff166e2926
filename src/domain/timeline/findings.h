#pragma once

#include "domain/records/edls.h"
#include "domain/records/privacy.h"

// What was found in a recording, as a piece of it shows it. The page works it out in the same way
// (ui/src/views/montaje/list/findingMasks.ts); finding_cases.json holds both to it.
namespace vellamor::timeline
{

// When the piece shows what was seen in a recorded track.
std::vector<TimeRange> uses_of(const EditDecisionList& edl, const FrameLocation& seen);

// Whether masks for the finding last as long as that, one after the other.
bool is_masked(const EditDecisionList& edl, const std::string& finding_id, const TimeRange& use);

}
