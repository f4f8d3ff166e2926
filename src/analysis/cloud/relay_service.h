#pragma once

#include "core/context.h"

// How Vellamor Cloud is asked for what was said.
namespace vellamor::analysis::cloud
{

// Times are seconds from the start of the sound that was sent.
struct RelaySegment {
    double start = 0;
    double end = 0;
    std::string text;
};
RECORD(RelaySegment, DEFAULTED(start), DEFAULTED(end), DEFAULTED(text))

struct RelayWord {
    std::string word;
    double start = 0;
    double end = 0;
};
RECORD(RelayWord, DEFAULTED(word), DEFAULTED(start), DEFAULTED(end))

struct RelayTranscription {
    std::optional<std::string> text;
    std::optional<std::string> language;
    std::optional<std::vector<RelaySegment>> segments;
    std::optional<std::vector<RelayWord>> words;
};
RECORD(RelayTranscription, text, language, segments, words)

inline constexpr std::string_view RELAY_MODEL = "transcribe";

// What the answer depends on, beside the sound.
struct RelayQuestion {
    // In lower case; empty where the service is to find out.
    std::string language;
    std::string prompt;
    // Not only of whole sentences.
    bool word_times = false;
};

// How the relay is told the terms that will be said; empty without any.
std::string relay_prompt(const std::vector<std::string>& terms);

// How patiently somebody asks again who got no answer.
struct RelayPatience {
    // Doubled with each further attempt.
    std::chrono::milliseconds first_pause = std::chrono::seconds(2);
    std::chrono::milliseconds longest_pause = std::chrono::seconds(90);
    std::chrono::milliseconds time_limit = std::chrono::minutes(3);
};

// Ends within a second once a stop is asked for.
RelayTranscription ask_relay(AppContext& context, const RelayQuestion& question, const AudioBody& audio,
                             std::int64_t seconds, const RelayPatience& patience,
                             const std::stop_token& stop);

}
