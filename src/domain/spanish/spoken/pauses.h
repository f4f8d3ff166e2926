#pragma once

#include "domain/records/frame.h"
#include "domain/records/transcripts.h"

namespace vellamor::spoken
{

// Whoever speaks pauses where he would write a full stop. A segment without one is read in parts, divided at
// pauses of half a second; what is stored stays whole. The parts keep the id of their segment, and have times
// of their own. No part ends within a phrase ("la | vitamina D"), nor is it shorter than a short sentence.
std::vector<TranscriptSegment> divide_at_pauses(const TranscriptSegment& segment);

// The same where a clip or a cut begins or ends while the speaker takes breath: whoever put it there heard a
// sentence end, however short. "Es broma."
std::vector<TranscriptSegment> divide_at_edges(const std::vector<TranscriptSegment>& sentences,
                                               const std::vector<TimeRange>& stretches);

// The words from the first up to but not including the end, as a segment with times and a text of its own.
TranscriptSegment part_of(const TranscriptSegment& segment, std::size_t first, std::size_t end);

// Whether whoever pauses after this word only looks for the next one: "de", "que", "muy". No line, title or
// text ends with one either. "Creo que sí" does.
bool leads_on(std::string_view word);

}
