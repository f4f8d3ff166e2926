#pragma once

#include "core/jobs/job_handle.h"
#include "core/process/child_process.h"
#include "domain/records/speech.h"

namespace vellamor::analysis
{

// The program vellamor-asr at work.
class SpeechProgram
{
public:
    enum Input { NOTHING, REQUESTS };

    explicit SpeechProgram(std::vector<std::string> arguments, Input input = NOTHING);

    static bool is_installed();
    // Throws what tells the user to install it.
    static void require_installed();

    // Its next message; a line that holds none is passed over. Nothing comes back once it has ended or the
    // time is up.
    std::optional<AsrMessage> next_message(const std::stop_token& stop = {}, Deadline until = NEVER);

    bool has_ended() const { return process.output_has_ended(); }

    // False when the program doesn't take it in time.
    bool send(const AsrRequest& request, const std::stop_token& stop, Deadline until);

    // What it had to say about its end.
    std::string last_complaint(const std::stop_token& stop, Deadline until = NEVER);

private:
    ChildProcess process;
};

// How it is told the terms that will be said; empty without any. It takes a short text only.
std::string speech_program_prompt(const std::vector<std::string>& terms);

struct SpeechRequest {
    std::filesystem::path model;
    std::filesystem::path wav;
    std::string language;
    // A text with the words to expect; may be empty.
    std::filesystem::path prompt_file;
};

AsrResult transcribe(const SpeechRequest& request, const JobHandle& job);

// The speech program with a model in its memory, for sounds of some seconds that follow each other.
class SpeechServer
{
public:
    // Returns once the model is loaded.
    SpeechServer(const std::filesystem::path& model, const std::stop_token& stop);

    // What is said there, in Spanish. A late answer spoils no later one.
    std::string hear(const std::filesystem::path& wav, const std::string& prompt,
                     const std::stop_token& stop);

    // Waits, and throws as soon as the program is gone.
    void rest(std::chrono::milliseconds time, const std::stop_token& stop);

private:
    SpeechProgram program;
    std::uint64_t requests = 0;
};

// Where somebody speaks.
AsrVad find_speech(const std::filesystem::path& model, const std::filesystem::path& wav,
                   const std::stop_token& stop);

}
