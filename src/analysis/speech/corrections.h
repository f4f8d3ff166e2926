#pragma once

#include "domain/records/transcripts.h"

// What somebody has corrected in a transcript, and how it outlives the next transcription.
namespace vellamor::analysis
{

// Beside the new text it keeps what was heard, and by that the times of its words. Whoever goes back to what
// was heard has corrected nothing.
TranscriptSegment with_text(TranscriptSegment segment, std::string text);

// Corrects a new transcript as the old one was corrected: where it says what the old one said before. What
// finds no place there is listed in it (`lost`).
void keep_corrections(const TimecodedTranscript& old, TimecodedTranscript& anew);
// The same for one sentence of an old transcript, as it was when somebody wrote this text for it.
void keep_correction(const TranscriptSegment& sentence, std::string text, TimecodedTranscript& anew);

}
