#include "analysis/speech/engine.h"

#include "analysis/cloud/cloud_engine.h"
#include "analysis/speech/models.h"
#include "analysis/speech/scratch_file.h"
#include "analysis/speech/speech_program.h"

namespace vellamor::analysis
{

namespace
{

struct ChosenModel {
    const SpeechModel& model;
    std::filesystem::path path;
};

ChosenModel choose_model(AppContext& context, const std::optional<std::string>& id)
{
    const SpeechModel* const model = id ? &speech_model(*id) : default_model(context);
    if (model && model->purpose != ModelPurpose::ASR)
        throw AppError::invalid_input("Ese modelo no es de transcripción.");
    const auto installed = model ? find_installed(context, *model) : std::nullopt;
    if (!installed)
        throw AppError(ErrorCode::MODEL_MISSING,
                       "No hay ningún modelo de transcripción instalado en este equipo.")
            .with_recovery("Descarga un modelo en Ajustes › Transcripción. Mientras tanto puedes cortar a "
                           "mano, detectar silencios y exportar.");
    return {*model, installed->path};
}

class LocalEngine final : public TranscriptionEngine
{
public:
    std::string name() const override { return "whisper.cpp"; }

    Capability capability(AppContext& context) const override
    {
        Capability local = {.id = "asr.local",
                            .label = "Transcripción local",
                            .availability = Availability::MISSING_REQUIREMENT,
                            .note = {},
                            .implementation = "whisper.cpp (proceso vellamor-asr)"};
        const SpeechModel* const model = default_model(context);
        if (!SpeechProgram::is_installed()) {
            local.note = "Falta una parte de Vellamor, la que transcribe: vuelve a instalarlo. Mientras "
                         "tanto puedes cortar a mano, detectar silencios y exportar.";
        } else if (!model) {
            local.note = "No hay ningún modelo descargado. Descárgalo en Ajustes › Transcripción; mientras "
                         "tanto no hay transcripción ni teleprompter por voz.";
        } else {
            local.availability = Availability::AVAILABLE;
            local.note = fmt::format(
                "Transcripción en este equipo con {}, sin conexión. Puede contener errores: revísala.",
                model->label);
        }
        return local;
    }

    void require_ready(AppContext& context, const std::optional<std::string>& model_id,
                       const JobHandle&) const override
    {
        SpeechProgram::require_installed();
        choose_model(context, model_id);
    }

    Transcription transcribe(AppContext& context, const TranscriptionRequest& request,
                             const JobHandle& job) const override
    {
        const auto [model, path] = choose_model(context, request.model_id);
        std::optional<ScratchFile> prompt_file;
        if (const std::string prompt = speech_program_prompt(request.terms); !prompt.empty())
            write_file_atomic(prompt_file.emplace(context, "txt").path, prompt);
        AsrResult result =
            analysis::transcribe({.model = path,
                                  .wav = request.wav,
                                  .language = request.language,
                                  .prompt_file = prompt_file ? prompt_file->path : std::filesystem::path()},
                                 job);
        Transcription transcription = {
            .language = std::move(result.language),
            .model = fmt::format("{} · sha256:{}", model.id, model.sha256.substr(0, 16)),
            .words = to_words(result.segments)};
        replace_words(transcription.words, request.replacements);
        return transcription;
    }
};

}

const TranscriptionEngine& engine_for(TranscriptionMode mode)
{
    static const LocalEngine local;
    static const cloud::CloudEngine cloud;
    if (mode == TranscriptionMode::LOCAL)
        return local;
    return cloud;
}

bool is_local_ready(AppContext& context)
{
    return engine_for(TranscriptionMode::LOCAL).capability(context).availability == Availability::AVAILABLE;
}

}
