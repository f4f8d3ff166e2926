#include "asr/emit.h"
#include "asr/options.h"
#include "asr/transcription.h"
#include "asr/voice_activity.h"
#include "core/error.h"
#include "core/files.h"
#include "core/json.h"
#include "core/text.h"
#include "core/version.h"

#include <fmt/format.h>
#include <whisper.h>

#include <csignal>
#include <iostream>

namespace vellamor::asr
{

namespace
{

const std::string& required(const std::optional<std::string>& value, const std::string& option)
{
    if (!value)
        throw std::runtime_error("falta " + option);
    return *value;
}

std::string read_prompt(const std::string& path)
{
    try {
        const std::string prompt = read_file(path);
        if (text::valid_utf8(prompt) != prompt)
            throw AppError::io("stream did not contain valid UTF-8");
        return prompt;
    } catch (const std::exception& failure) {
        throw std::runtime_error("no se puede leer el vocabulario: " +
                                 to_app_error(failure).detail.value_or(""));
    }
}

void transcribe_one(const Options& options)
{
    AsrRequest request{.id = "one-shot", .wav = required(options.wav, "--wav"), .language = options.language};
    if (options.prompt_file)
        request.prompt = read_prompt(*options.prompt_file);
    emit(transcribe(load_model(*options.model).get(), request, options.threads));
}

void answer(whisper_context* model, const std::string& line, int threads)
{
    AsrRequest request;
    try {
        request = from_json<AsrRequest>(line);
        emit(transcribe(model, request, threads));
    } catch (const JsonError& failure) {
        emit(AsrError{.id = "", .message = std::string("petición no válida: ") + failure.what()});
    } catch (const std::exception& failure) {
        emit(AsrError{.id = request.id, .message = failure.what()});
    }
}

void serve(const Options& options)
{
    const Model model = load_model(*options.model);
    emit(AsrReady{.model_type = whisper_model_type_readable(model.get()),
                  .multilingual = whisper_is_multilingual(model.get()) != 0});
    for (std::string line; std::getline(std::cin, line);) {
        if (text::valid_utf8(line) != line)
            return;
        if (!text::trim(line).empty())
            answer(model.get(), line, options.threads);
    }
}

int give_up(const std::string& message)
{
    emit(AsrError{.id = "", .message = message});
    fmt::print(stderr, "vellamor-asr: {}\n", message);
    return 1;
}

void run(const Options& options)
{
    if (options.mode == "--version") {
        fmt::print("vellamor-asr {} (protocolo {}, whisper.cpp {})\n", APP_VERSION, ASR_PROTOCOL,
                   whisper_version());
        return;
    }
    // Both libraries write their notes to the standard error otherwise.
    whisper_log_set([](ggml_log_level, const char*, void*) {}, nullptr);
    ggml_log_set([](ggml_log_level, const char*, void*) {}, nullptr);
    // It would call a debugger, which writes to the standard output.
    ggml_set_abort_callback([](const char* message) { std::_Exit(give_up(message)); });

    const std::string& model = required(options.model, "--model");
    if (options.mode == "vad")
        emit(run_vad(model, required(options.wav, "--wav")));
    else if (options.mode == "transcribe")
        transcribe_one(options);
    else if (options.mode == "serve")
        serve(options);
    else
        throw std::runtime_error("modo desconocido: " + options.mode);
}

}

}

int main(int count, char** arguments)
{
    using namespace vellamor;
    // A reader that has gone away must not end the program in the middle of a write.
    std::signal(SIGPIPE, SIG_IGN);
    try {
        asr::run(asr::read_options(std::span<const char* const>(arguments, count).subspan(1)));
        return 0;
    } catch (const std::exception& failure) {
        return asr::give_up(failure.what());
    }
}
