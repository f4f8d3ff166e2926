#pragma once

#include "analysis/speech/words.h"
#include "core/context.h"
#include "core/records/platform.h"
#include "domain/records/analysis.h"

namespace vellamor::analysis
{

struct TranscriptionRequest {
    std::filesystem::path wav;
    // Where it has the sound of a recording, and not of a pause.
    std::vector<TimeRange> recorded;
    std::string language;
    // Words that were probably said.
    std::vector<std::string> terms;
    std::vector<Replacement> replacements;
    std::optional<std::string> model_id;
    // Moments of the takes of which alone the words are wanted, as long as there are any. For the cloud.
    std::vector<std::int64_t> good_takes;
};

struct Transcription {
    std::string language;
    std::string model;
    // Their times are those of the sound.
    std::vector<Word> words;
    bool are_times_estimated = false;
    std::optional<CloudRunStats> cloud;
};

// Turns speech into words: on this computer or in the cloud.
class TranscriptionEngine
{
public:
    virtual ~TranscriptionEngine() = default;

    // As transcripts name it.
    virtual std::string name() const = 0;
    virtual Capability capability(AppContext& context) const = 0;
    // Throws when something is missing, before the sound is prepared for nothing.
    virtual void require_ready(AppContext& context, const std::optional<std::string>& model_id,
                               const JobHandle& job) const = 0;
    virtual Transcription transcribe(AppContext& context, const TranscriptionRequest& request,
                                     const JobHandle& job) const = 0;
};

const TranscriptionEngine& engine_for(TranscriptionMode mode);

// Whether there is a program and a model for transcribing on this computer.
bool is_local_ready(AppContext& context);

}
