#pragma once

#include "core/context.h"
#include "domain/records/ai.h"
#include "domain/records/arguments.h"
#include "domain/records/clips.h"
#include "domain/records/transcripts.h"

#include <map>
#include <mutex>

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

// What the service has answered: the places of the sentences in the transcript.
struct AiClip {
    std::size_t first = 0;
    std::size_t last = 0;
    std::string title;
    std::string reason;
};

// Asks for clips and stores them. They were paid for: those that can't be stored are kept until they can, or
// until the program ends.
class AiClips
{
public:
    // A failure with a remedy tells that there is an answer, which the remedy stores.
    std::vector<ClipCandidate> run(AppContext& context, const TokenArg& args);
    std::vector<ClipCandidate> store_kept(AppContext& context, const IdArg& token);

private:
    struct Answer {
        TimecodedTranscript transcript;
        std::string provider;
        std::vector<AiClip> clips;
    };

    static std::vector<ClipCandidate> store(AppContext& context, const Answer& answer);
    std::vector<ClipCandidate> store_or_keep(AppContext& context, const std::string& token, Answer answer);

    std::mutex mutex;
    std::map<std::string, Answer> kept;
};

// One thing that is wrong makes the whole answer wrong.
std::vector<AiClip> read_ai_clips(const Json& answer, const TimecodedTranscript& transcript);

}
