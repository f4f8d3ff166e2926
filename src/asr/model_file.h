#pragma once

#include <filesystem>

namespace vellamor::asr
{

enum class ModelKind { NONE, SPEECH, VOICE };

// The recognition library believes whatever a file says: given the wrong kind, or one whose download was cut
// off early, it crashes or takes all memory.
ModelKind model_kind(const std::filesystem::path& path);

}
