#pragma once

#include "domain/records/speech.h"

#include <filesystem>

namespace vellamor::asr
{

// Where somebody speaks, as the voice-activity model hears it.
AsrVad run_vad(const std::filesystem::path& model, const std::filesystem::path& wav);

}
