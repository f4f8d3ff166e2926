#pragma once

#include <filesystem>

namespace vellamor::asr
{

enum class ModelKind { NONE, SPEECH, VOICE };

// The recognition library believes whatever a file says: given the wrong kind, sizes that make no sense or
// data that were cut off, it crashes, takes all memory or hears nothing.
ModelKind model_kind(const std::filesystem::path& path);

}
