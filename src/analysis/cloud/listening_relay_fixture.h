#pragma once

#include "core/egress/test_server_fixture.h"

// For tests: a language whose sixteen words are tones of their own, and a Vellamor Cloud that understands it.
// Word by word it goes "p0 p1 … p15 p0 …", so that every one that is missing or heard twice shows.
namespace vellamor::analysis::cloud
{

struct ToneSpeech {
    std::vector<std::int16_t> samples;
    std::vector<std::int64_t> word_starts_ms;
};

// Words of a third of a second. Behind every eighth there is a pause of that length.
ToneSpeech speak_tones(std::size_t words, std::int64_t pause_ms);

inline constexpr std::uint32_t TONE_RATE = 16'000;

// Sentences of eight words, and the times of the words when they are asked for.
TestServer::Reply understand_tones(const TestServer::Request& request);

}
