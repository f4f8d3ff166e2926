#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::analysis
{

CHOICE(ModelPurpose, ASR, VAD)

// A speech model that can be downloaded.
struct SpeechModel {
    std::string_view id;
    std::string_view label;
    std::string_view repository;
    std::string_view revision;
    std::string_view file_name;
    std::string_view sha256;
    std::string_view license;
    std::string_view note;
    std::int64_t size_bytes = 0;
    std::uint32_t ram_mib = 0;
    // The higher, the better and slower.
    int tier = 0;
    ModelPurpose purpose{};
};

// In the order in which the user is shown them.
std::span<const SpeechModel> speech_models();
const SpeechModel& speech_model(std::string_view id);
// The one that tells speech from silence.
const SpeechModel& voice_model();

const SpeechModel& recommended_model(std::uint32_t processors, std::int64_t memory_bytes);

struct InstalledModel {
    std::filesystem::path path;
    // In a folder that several users share, and that is only read.
    bool is_shared = false;
};

// Looks anew each time: files can be copied there by hand. Whether the contents are right is not checked.
std::optional<InstalledModel> find_installed(const AppContext& context, const SpeechModel& model);

// The one that the user has chosen, else the one that fits this computer best. Null when none is installed.
const SpeechModel* default_model(AppContext& context);

void register_models(AppContext& context, Router& router);

}
