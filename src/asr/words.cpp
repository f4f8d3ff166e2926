#include "asr/words.h"

#include "core/text.h"

#include <cmath>

namespace vellamor::asr
{

namespace
{

// "[_BEG_]" and "<|es|>" are notes of the library's, not speech.
bool is_marker(std::string_view text)
{
    return (text.starts_with("[_") && text.ends_with(']')) ||
           (text.starts_with("<|") && text.ends_with("|>"));
}

AsrWord join(std::span<const Token> tokens)
{
    std::string text;
    std::int64_t end = tokens.front().start;
    float probability = 0;
    for (const Token& token : tokens) {
        text += token.text;
        end = std::max(end, token.end);
        probability += token.probability;
    }
    return {.text = std::string(text::trim(text::valid_utf8(text))),
            .t0_ms = tokens.front().start * 10,
            .t1_ms = end * 10,
            .p = valid_probability(probability / static_cast<float>(tokens.size()))};
}

}

std::vector<AsrWord> to_words(std::span<const Token> tokens)
{
    std::vector<Token> spoken;
    for (const Token& token : tokens)
        if (!token.text.empty() && !is_marker(token.text))
            spoken.push_back(token);

    std::vector<AsrWord> words;
    for (auto first = spoken.begin(); first != spoken.end();) {
        const auto next = std::find_if(first + 1, spoken.end(),
                                       [](const Token& token) { return token.text.starts_with(' '); });
        if (AsrWord word = join({first, next}); !word.text.empty())
            words.push_back(std::move(word));
        first = next;
    }
    return words;
}

float valid_probability(float probability)
{
    return std::isfinite(probability) ? probability : 0;
}

}
