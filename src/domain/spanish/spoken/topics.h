#pragma once

#include "domain/records/sessions.h"
#include "domain/records/transcripts.h"

namespace vellamor::spoken
{

// The places in the list at which a new topic begins, the first of all included.
std::vector<std::size_t> topic_starts(const std::vector<const TranscriptSegment*>& segments,
                                      const std::vector<SessionMarker>& markers);

}
