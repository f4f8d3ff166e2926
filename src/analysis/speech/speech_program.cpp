#include "analysis/speech/speech_program.h"

#include "core/json.h"
#include "core/process/tools.h"
#include "core/text.h"

#include <algorithm>

namespace vellamor::analysis
{

namespace
{

constexpr std::string_view PROGRAM = "vellamor-asr";
constexpr std::chrono::seconds LONGEST_LOADING{60};
constexpr std::chrono::seconds LONGEST_HEARING{30};
constexpr std::size_t LONGEST_PROMPT = 599;

std::filesystem::path program_path()
{
    if (const auto path = find_tool(PROGRAM))
        return *path;
    throw AppError(ErrorCode::MODEL_MISSING,
                   "El motor de transcripción local no está instalado en esta copia de Vellamor.")
        .with_detail("no se encuentra el ejecutable vellamor-asr")
        .with_recovery(
            "Vuelve a instalar Vellamor. La grabación, el corte manual y la exportación siguen disponibles.");
}

AppError server_failure(std::string message, const std::string& detail = {})
{
    AppError failure(ErrorCode::EXTERNAL_TOOL, std::move(message));
    if (!detail.empty())
        failure.detail = detail;
    return failure;
}

}

SpeechProgram::SpeechProgram(std::vector<std::string> arguments, Input input)
    // Its threads wait for each other at full speed for some microseconds only: for longer they would stand
    // still while another program works, and without it small steps take a fifth more time.
    : process({.program = program_path(),
               .arguments = std::move(arguments),
               .environment = {{"GOMP_SPINCOUNT", "2000"}},
               .takes_input = input == REQUESTS,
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
    // It may never fall silent.
    while (std::chrono::steady_clock::now() < until) {
        const auto line = process.read_line(stop, until);
        if (!line)
            break;
        try {
            return from_json<AsrMessage>(*line);
        } catch (const JsonError&) {
            // A library of the program's may have written it.
        }
    }
    return std::nullopt;
}

bool SpeechProgram::send(const AsrRequest& request, const std::stop_token& stop, Deadline until)
{
    return process.write(to_json(request) + "\n", stop, until);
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

SpeechServer::SpeechServer(const std::filesystem::path& model, const std::stop_token& stop)
    // The recorder needs the other processors.
    : program({"serve", "--model", model, "--threads", "1"}, SpeechProgram::REQUESTS)
{
    const auto answer = program.next_message(stop, std::chrono::steady_clock::now() + LONGEST_LOADING);
    if (!answer)
        throw AppError(ErrorCode::TIMEOUT, "El reconocimiento local no ha arrancado a tiempo.");
    if (const auto* error = std::get_if<AsrError>(&*answer))
        throw server_failure("El modelo de reconocimiento no se ha podido cargar.", error->message);
    if (!std::holds_alternative<AsrReady>(*answer))
        throw server_failure("Respuesta inesperada del reconocimiento local.");
}

std::string SpeechServer::hear(const std::filesystem::path& wav, const std::string& prompt,
                               const std::stop_token& stop)
{
    const Deadline until = std::chrono::steady_clock::now() + LONGEST_HEARING;
    const AsrRequest request = {.id = fmt::format("w{}", ++requests),
                                .wav = wav,
                                .language = "es",
                                .prompt = prompt,
                                .short_window = true};
    program.send(request, stop, until);
    while (const auto message = program.next_message(stop, until)) {
        if (const auto* error = std::get_if<AsrError>(&*message))
            throw server_failure("Fallo del reconocimiento local.", error->message);
        const auto* result = std::get_if<AsrResult>(&*message);
        if (!result || result->id != request.id)
            continue;
        std::string text;
        for (const AsrSegment& segment : result->segments)
            text += segment.text + " ";
        return text;
    }
    if (program.has_ended())
        throw server_failure("El reconocimiento local se ha cerrado.");
    throw AppError(ErrorCode::TIMEOUT, "El reconocimiento local no ha respondido a tiempo.");
}

void SpeechServer::rest(std::chrono::milliseconds time, const std::stop_token& stop)
{
    const Deadline until = std::chrono::steady_clock::now() + time;
    while (program.next_message(stop, until)) {
        // An answer that came too late.
    }
    if (program.has_ended())
        throw server_failure("El reconocimiento local se ha cerrado.");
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
