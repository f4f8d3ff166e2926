#pragma once

#include "analysis/speech/engine.h"

namespace vellamor::analysis::cloud
{

// Transcribes through Vellamor Cloud, which is sent speech only.
class CloudEngine final : public TranscriptionEngine
{
public:
    std::string name() const override { return "vellamor-cloud"; }

    Capability capability(AppContext& context) const override;
    void require_ready(AppContext& context, const std::optional<std::string>& model_id,
                       const JobHandle& job) const override;
    Transcription transcribe(AppContext& context, const TranscriptionRequest& request,
                             const JobHandle& job) const override;
};

}
