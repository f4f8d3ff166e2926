#pragma once

#include "domain/records/clips.h"
#include "domain/records/sessions.h"
#include "domain/records/transcripts.h"

namespace vellamor::analysis
{

// A clip that shows the sentences from the first to the last, both places in the transcript.
ClipCandidate clip_of(const TimecodedTranscript& transcript, std::size_t first, std::size_t last);

// The best stretches that stand on their own, by rules, of what is left without the removed ones.
std::vector<ClipCandidate> propose_clips(const TimecodedTranscript& transcript,
                                         const std::vector<SessionMarker>& markers,
                                         const std::vector<TimeRange>& removed = {});

// Whether they share at least seven tenths of the shorter one.
bool are_nearly_same(const TimeRange& a, const TimeRange& b);

}
