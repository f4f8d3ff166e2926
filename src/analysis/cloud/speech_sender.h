#pragma once

#include "analysis/cloud/heard_words.h"

#include <span>

namespace vellamor::analysis::cloud
{

// The sound of a recording.
struct Samples {
    std::vector<std::int16_t> values;
    std::uint32_t rate = 0;
};

// Has chunks of a recording transcribed, and nothing twice. May be asked by several threads at once.
class SpeechSender
{
public:
    struct Options {
        RelayQuestion question;
        std::int64_t shortest_silence_ns = 0;
        RelayPatience patience = {};
    };

    SpeechSender(AppContext& context, const Samples& samples, const Ranges& speech, Options options);

    // In halves where the service takes too long for the whole.
    std::vector<HeardChunk> hear(const Chunk& chunk, const std::stop_token& stop) const
    {
        return hear(chunk, 2, stop);
    }

private:
    std::vector<HeardChunk> hear(const Chunk& chunk, int most_halvings, const std::stop_token& stop) const;
    std::vector<std::int16_t> samples_in(const Ranges& spans) const;
    std::string key_of(const Chunk& chunk) const;
    RelayTranscription ask(std::span<const std::int16_t> sound, std::int64_t seconds,
                           const std::stop_token& stop) const;

    AppContext& context;
    const Samples& samples;
    const Ranges& speech;
    const Options options;
};

// How much of it the service counts.
std::int64_t billed_seconds(const Ranges& spans);

}
