#pragma once

#include "core/context.h"
#include "domain/records/analysis.h"
#include "domain/records/arguments.h"

namespace vellamor::analysis
{

// Proposes to leave out the long silences of a recording.
CutReport detect_cuts(AppContext& context, const JobHandle& job, const SessionArg& args);

}
