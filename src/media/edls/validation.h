#pragma once

#include "domain/records/edls.h"
#include "domain/records/sessions.h"

namespace vellamor::media
{

// What every list keeps to that is stored, drawn or exported. The first thing that is wrong is told.
void check_list(const EditDecisionList& edl, const RecordingSession& session);

}
