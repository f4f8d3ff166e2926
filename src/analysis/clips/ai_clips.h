#pragma once

#include "core/context.h"
#include "domain/records/ai.h"
#include "domain/records/arguments.h"
#include "domain/records/clips.h"
#include "domain/records/transcripts.h"

// Clips that an AI service chooses by the numbers of their sentences. Whether they are safe, and how good, is
// judged here by the same rules as for all others.
namespace vellamor::analysis
{

struct ClipsAiPrepareResult {
    bool available = false;
    // Why not.
    std::optional<std::string> reason;
    std::optional<PendingAiRequest> pending;
};
RECORD(ClipsAiPrepareResult, available, reason, pending)

ClipsAiPrepareResult prepare_ai_clips(AppContext& context, const SessionArg& args);
std::vector<ClipCandidate> run_ai_clips(AppContext& context, const TokenArg& args);

// What the service has answered: the places of the sentences in the transcript.
struct AiClip {
    std::size_t first = 0;
    std::size_t last = 0;
    std::string title;
    std::string reason;
};

// One thing that is wrong makes the whole answer wrong.
std::vector<AiClip> read_ai_clips(const Json& answer, const TimecodedTranscript& transcript);

}
