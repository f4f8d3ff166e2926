#pragma once

#include "core/context.h"
#include "domain/records/transcripts.h"

namespace vellamor::analysis
{

// The user's corrections, put into the stored transcript. Only texts and speakers can be changed; times are
// those of the recognition. What was replaced stays as a version.
//
// Whoever corrected an older version than the stored one changes what he has changed there, and nothing else.
TimecodedTranscript save_transcript(AppContext& context, const TimecodedTranscript& edited);

}
