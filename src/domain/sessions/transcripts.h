#pragma once

#include "core/store/database.h"
#include "domain/records/frame.h"
#include "domain/records/sessions.h"
#include "domain/records/transcripts.h"

namespace vellamor::sessions
{

// The one that counts: the last saved.
std::optional<TimecodedTranscript> latest_transcript(Queries& database, const std::string& session_id);
std::optional<std::string> latest_transcript_id(Queries& database, const std::string& session_id);

// What the author has cut out of the recording, in order and without overlaps.
std::vector<TimeRange> accepted_cuts(Queries& database, const std::string& session_id);
// What is still said, in sentences that last as long as before. A word belongs to the stretch in which its
// middle lies.
TimecodedTranscript without_cuts(TimecodedTranscript transcript, const std::vector<TimeRange>& removed);

// What texts are made from: what is told in the recording, without what the author cut out.
std::vector<TranscriptSegment> told_in(Queries& database, const TimecodedTranscript& transcript);

}
