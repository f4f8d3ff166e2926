#pragma once

#include "core/context.h"
#include "core/records/arguments.h"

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

// One of them, as the settings show it.
struct ModelRow {
    std::string id;
    std::string label;
    ModelPurpose purpose{};
    std::string file_name;
    std::string url;
    std::string origin_host;
    std::int64_t size_bytes = 0;
    std::string sha256;
    std::string license;
    std::uint32_t ram_mib = 0;
    std::string note;
    bool installed = false;
    std::optional<std::string> installed_path;
    bool read_only = false;
    bool is_default = false;
    bool recommended = false;
};
RECORD(ModelRow, id, label, purpose, file_name, url, origin_host, size_bytes, sha256, license, ram_mib, note,
       installed, installed_path, read_only, is_default, recommended)

struct ModelDownloadArgs {
    std::string id;
    bool consent = false;
};
RECORD(ModelDownloadArgs, id, consent)

struct DownloadedModel {
    std::string id;
    std::string sha256;
};
RECORD(DownloadedModel, id, sha256)

inline constexpr JobKind<IdArg, DownloadedModel> DOWNLOAD_MODEL = {"analysis.model_download",
                                                                   JobClass::NETWORK};

std::vector<ModelRow> list_models(AppContext& context);
Job start_model_download(AppContext& context, const ModelDownloadArgs& args);
DownloadedModel download_model(AppContext& context, const JobHandle& job, const IdArg& args);
// Says whether there was anything to remove.
bool remove_model(AppContext& context, const IdArg& args);
bool is_model_intact(AppContext& context, const IdArg& args);
void set_default_model(AppContext& context, const IdArg& args);

}
