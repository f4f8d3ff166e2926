#pragma once

#include "core/store/database.h"
#include "domain/records/transcripts.h"

namespace vellamor::sessions
{

// The one that counts: the last saved.
std::optional<TimecodedTranscript> latest_transcript(Queries& database, const std::string& session_id);
std::optional<std::string> latest_transcript_id(Queries& database, const std::string& session_id);

}
