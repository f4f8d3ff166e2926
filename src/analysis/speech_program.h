#pragma once

#include "core/jobs/job_handle.h"
#include "core/process/child_process.h"
#include "core/records/speech.h"

namespace vellamor::analysis
{

// The program vellamor-asr at work.
class SpeechProgram
{
public:
    explicit SpeechProgram(std::vector<std::string> arguments);

    static bool is_installed();
    // Throws what tells the user to install it.
    static void require_installed();

    // Its next message; a line that holds none is passed over. Nothing comes back once it has ended or the
    // time is up.
    std::optional<AsrMessage> next_message(const std::stop_token& stop = {}, Deadline until = NEVER);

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

// Where somebody speaks.
AsrVad find_speech(const std::filesystem::path& model, const std::filesystem::path& wav,
                   const std::stop_token& stop);

}
