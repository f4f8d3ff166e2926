#pragma once

#include "domain/records/speech.h"

namespace vellamor::asr
{

// What the recognition library gives: pieces of words, whose times count hundredths of a second. One
// character can be spread over several.
struct Token {
    std::string_view text;
    float probability = 0;
    std::int64_t start = 0;
    std::int64_t end = 0;
};

std::vector<AsrWord> to_words(std::span<const Token> tokens);

// The library may fail to compute one, and JSON has no way to write that.
float valid_probability(float probability);

}
