#pragma once

#include "core/context.h"
#include "domain/records/clips.h"
#include "domain/records/transcripts.h"

namespace vellamor::analysis
{

// Whether its title is the program's own, and nobody has typed another.
bool has_given_title(const ClipCandidate& clip);

// Gives clips whose title the program has made from a text that was corrected since the corrected one.
void follow_corrections(std::vector<ClipCandidate>& clips, const TimecodedTranscript& before,
                        const TimecodedTranscript& now);

// The same for pieces made from them, but for those that are approved: their authors are asked.
void rename_pieces(AppContext& context, Transaction& transaction, const std::string& session_id,
                   const std::vector<ClipCandidate>& clips);

}
