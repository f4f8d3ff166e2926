#include "analysis/speech_program.h"

#include "core/json.h"
#include "core/process/tools.h"
#include "core/text.h"

#include <algorithm>

namespace vellamor::analysis
{

namespace
{

constexpr std::string_view PROGRAM = "vellamor-asr";
constexpr std::size_t LONGEST_PROMPT = 599;

std::filesystem::path program_path()
{
    if (const auto path = find_tool(PROGRAM))
        return *path;
    throw AppError(ErrorCode::MODEL_MISSING,
                   "El motor de transcripción local no está instalado en esta copia de Vellamor.")
        .with_detail("no se encuentra el ejecutable vellamor-asr")
        .with_recovery(
            "Vuelve a instalar Vellamor o compila el motor desde su código. La grabación, el corte "
            "manual y la exportación siguen disponibles.");
}

}

SpeechProgram::SpeechProgram(std::vector<std::string> arguments)
    // Its threads wait for each other at full speed for some microseconds only: for longer they would stand
    // still while another program works, and without it small steps take a fifth more time.
    : process({.program = program_path(),
               .arguments = std::move(arguments),
               .environment = {{"GOMP_SPINCOUNT", "2000"}},
               .gives_output = true})
{
}

bool SpeechProgram::is_installed()
{
    return find_tool(PROGRAM).has_value();
}

void SpeechProgram::require_installed()
{
    program_path();
}

std::optional<AsrMessage> SpeechProgram::next_message(const std::stop_token& stop, Deadline until)
{
    while (const auto line = process.read_line(stop, until)) {
        try {
            return from_json<AsrMessage>(*line);
        } catch (const JsonError&) {
            // A library of the program's may have written it.
        }
    }
    return std::nullopt;
}

std::string SpeechProgram::last_complaint(const std::stop_token& stop, Deadline until)
{
    process.wait(stop, until);
    const std::string errors = process.error_output();
    const std::string_view text = text::trim(errors);
    return text.empty() ? "sin salida" : std::string(text.substr(text.rfind('\n') + 1));
}

std::string speech_program_prompt(const std::vector<std::string>& terms)
{
    std::string list;
    for (const std::string& wanted : terms) {
        const std::string_view term = text::trim(wanted);
        if (term.empty())
            continue;
        if (list.size() + term.size() >= LONGEST_PROMPT)
            break;
        list += list.empty() ? "" : ", ";
        list += term;
    }
    return list.empty() ? "" : fmt::format("Vocabulario: {}.", list);
}

AsrResult transcribe(const SpeechRequest& request, const JobHandle& job)
{
    std::vector<std::string> arguments = {"transcribe", "--model",    request.model,   "--wav",
                                          request.wav,  "--language", request.language};
    if (!request.prompt_file.empty())
        arguments.insert(arguments.end(), {"--prompt-file", request.prompt_file});

    SpeechProgram program(std::move(arguments));
    std::optional<AsrResult> result;
    std::string failure;
    while (auto message = program.next_message(job.token)) {
        if (const auto* progress = std::get_if<AsrProgress>(&*message))
            job.progress(std::clamp(progress->percent / 100.0, 0.0, 0.99), "Transcribiendo en este equipo");
        else if (auto* answer = std::get_if<AsrResult>(&*message))
            result = std::move(*answer);
        else if (auto* error = std::get_if<AsrError>(&*message))
            failure = std::move(error->message);
    }
    if (result)
        return std::move(*result);
    throw AppError(ErrorCode::EXTERNAL_TOOL, "La transcripción local ha fallado.")
        .with_detail(failure.empty() ? program.last_complaint(job.token) : failure)
        .with_recovery(
            "Comprueba que el modelo está íntegro en Ajustes › Transcripción (verificar) y vuelve a "
            "intentarlo.");
}

AsrVad find_speech(const std::filesystem::path& model, const std::filesystem::path& wav,
                   const std::stop_token& stop)
{
    // Twice as fast as the sound is slow even for an old computer.
    const auto patience = std::chrono::seconds(20 + std::filesystem::file_size(wav) / 64'000);
    const Deadline until = std::chrono::steady_clock::now() + patience;
    SpeechProgram program({"vad", "--model", model, "--wav", wav});
    while (auto message = program.next_message(stop, until)) {
        if (auto* answer = std::get_if<AsrVad>(&*message))
            return std::move(*answer);
        if (const auto* error = std::get_if<AsrError>(&*message))
            throw AppError(ErrorCode::EXTERNAL_TOOL, "El detector de voz ha fallado.")
                .with_detail(error->message);
    }
    throw AppError(ErrorCode::EXTERNAL_TOOL, "El detector de voz no ha contestado.")
        .with_detail(program.last_complaint(stop, until));
}

}
