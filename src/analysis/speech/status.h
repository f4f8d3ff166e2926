#pragma once

#include "core/context.h"
#include "core/router.h"
#include "domain/records/analysis.h"

namespace vellamor::analysis
{

// Where recordings are transcribed unless something else is asked for: in the cloud until the user chooses.
TranscriptionMode transcription_mode(Queries& database);

void register_status(AppContext& context, Router& router);

}
