#include "analysis/speech/status.h"

#include "analysis/speech/engine.h"
#include "analysis/speech/models.h"
#include "analysis/speech/speech_program.h"
#include "core/json.h"
#include "core/settings.h"
#include "domain/relay.h"
#include "domain/services/ai_gateway.h"

namespace vellamor::analysis
{

namespace
{

const std::string MODE = "transcription.mode";

Capability local_transcription(AppContext& context)
{
    return engine_for(TranscriptionMode::LOCAL).capability(context);
}

Capability cloud_transcription(AppContext& context)
{
    return engine_for(TranscriptionMode::CLOUD).capability(context);
}

Capability voice_prompter(AppContext& context)
{
    const bool is_ready = local_transcription(context).availability == Availability::AVAILABLE;
    return {.id = "prompter.voice",
            .label = "Teleprompter por voz",
            .availability = is_ready ? Availability::UNTESTED : Availability::MISSING_REQUIREMENT,
            .note =
                is_ready
                    ? "El texto avanza según hablas, sin conexión. Solo se ha probado con una voz "
                      "artificial. Si deja de entenderte, sigue a velocidad fija."
                    : "Necesita la transcripción local; mientras tanto el teleprompter va a velocidad fija.",
            .implementation = "whisper.cpp + alineación incremental"};
}

Capability voice_detection(AppContext& context)
{
    const bool has_model = SpeechProgram::is_installed() && find_installed(context, voice_model());
    return {.id = "vad.local",
            .label = "Detección de voz y silencios",
            .availability = Availability::AVAILABLE,
            .note = has_model
                        ? "Distingue la voz del ruido con el modelo descargado; si falla, por el volumen."
                        : "Encuentra los silencios por el volumen. Hay un modelo más fino, opcional, en "
                          "Ajustes › Transcripción.",
            .implementation = has_model ? "Silero VAD (whisper.cpp) + energía" : "energía (reglas)"};
}

Capability speaker_separation()
{
    return {
        .id = "asr.diarization",
        .label = "Separación de hablantes",
        .availability = Availability::UNSUPPORTED,
        .note =
            "Esta versión no distingue quién habla: trata cada grabación como si hablara una sola persona.",
        .implementation = {}};
}

// Shorter than in the settings for transcription: here it stands among everything that the program can do.
Capability local_transcription_in_short(AppContext& context)
{
    Capability local = local_transcription(context);
    local.label = "Transcripción en este equipo";
    if (local.availability == Availability::AVAILABLE)
        local.note = "Transcribe sin conexión, con el modelo que has descargado.";
    else if (SpeechProgram::is_installed())
        local.note = "Descarga un modelo en Ajustes › Transcripción para transcribir en este equipo.";
    else
        local.note = "Falta una parte de Vellamor, la que transcribe: vuelve a instalarlo.";
    return local;
}

Capability voice_prompter_in_short(AppContext& context)
{
    Capability prompter = voice_prompter(context);
    if (prompter.availability == Availability::UNTESTED)
        prompter.note = "Solo se ha probado con una voz artificial. Si deja de entenderte, el texto sigue a "
                        "velocidad fija.";
    return prompter;
}

}

TranscriptionMode transcription_mode(Queries& database)
{
    const auto stored = settings::get_raw(database, MODE);
    return stored && *stored == "local" ? TranscriptionMode::LOCAL : TranscriptionMode::CLOUD;
}

void set_transcription_mode(Database& database, TranscriptionMode mode)
{
    settings::set(database, MODE, mode);
}

TranscriptionModeStatus transcription_mode_status(AppContext& context)
{
    return {.mode = transcription_mode(context),
            .cloud = cloud_transcription(context),
            .local = local_transcription(context),
            .local_ready = is_local_ready(context),
            .cloud_host = relay::host(context)};
}

AnalysisStatus analysis_status(AppContext& context)
{
    const SpeechModel* const model = default_model(context);
    const auto gateway = context.services.find<AiGateway>();
    return {.asr = local_transcription(context),
            .asr_cloud = cloud_transcription(context),
            .transcription_mode = transcription_mode(context),
            .prompter = voice_prompter(context),
            .vad = voice_detection(context),
            .diarization = speaker_separation(),
            .default_model_id = model ? std::optional(std::string(model->id)) : std::nullopt,
            .worker_present = SpeechProgram::is_installed(),
            .remote_ai_for_clips = gateway && gateway->route(AiTask::CLIP_PROPOSAL)};
}

std::vector<Capability> speech_capabilities(AppContext& context)
{
    return {local_transcription_in_short(context), voice_prompter_in_short(context),
            cloud_transcription(context), voice_detection(context), speaker_separation()};
}

}
