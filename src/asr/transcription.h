#pragma once

#include "domain/records/speech.h"

#include <filesystem>
#include <memory>

struct whisper_context;

namespace vellamor::asr
{

struct FreeModel {
    void operator()(whisper_context* model) const;
};

using Model = std::unique_ptr<whisper_context, FreeModel>;

Model load_model(const std::filesystem::path& path);

// Emits the request's progress on the way.
AsrResult transcribe(whisper_context* model, const AsrRequest& request, int threads);

}
