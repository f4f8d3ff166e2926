#pragma once

#include "domain/records/claims.h"
#include "domain/records/clips.h"
#include "domain/records/derived_proposals.h"
#include "domain/records/networks.h"
#include "domain/records/profiles.h"
#include "domain/records/sessions.h"
#include "domain/records/transcripts.h"

namespace vellamor::library
{

// All that is known of a recording. The transcript holds what is still said after the author's cuts.
struct KnownRecording {
    RecordingSession session;
    std::optional<TimecodedTranscript> transcript;
    std::vector<ClipCandidate> clips;
    std::vector<Claim> claims;
    std::vector<ConflictDisclosure> conflicts;
    PlatformLimits limits;
};

struct DerivedPlan {
    std::string session_id;
    std::string session_title;
    bool has_transcript = false;
    std::uint32_t clip_candidates_used = 0;
    std::vector<DerivedProposal> proposals;
    // Why something isn't proposed.
    std::vector<std::string> notes;
};
RECORD(DerivedPlan, session_id, session_title, has_transcript, clip_candidates_used, proposals, notes)

// The pieces that a recording gives, in the words that were said: whole sentences, and nothing invented.
DerivedPlan propose_pieces(const KnownRecording& recording);

// "00:12–00:45, 01:10–01:40"
std::string provenance_label(const std::vector<ProvenanceSpan>& spans);

}
