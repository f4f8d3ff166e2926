#pragma once

#include "core/describe.h"
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor::analysis
{

CHOICE(AlignKind, FOLLOW, JUMP_BACK, JUMP_FORWARD, NO_MATCH, IDLE)

struct AlignStep {
    // What the speaker says next: a place among all that white space separates in the script.
    std::uint32_t word_index = 0;
    // The share of the heard words that stand in the script.
    float confidence = 0;
    AlignKind kind = AlignKind::IDLE;
};

// Knows where in his script a speaker is, who repeats himself, skips a passage or is misheard.
class ScriptFollower
{
public:
    explicit ScriptFollower(std::string_view text);

    bool has_words() const { return !words.empty(); }

    std::uint32_t total_tokens() const { return token_count; }

    void seek_token(std::uint32_t token);

    // Takes the text that was heard last, which may begin with what was known before. The time only goes on.
    AlignStep align_words(std::string_view heard, double now_s);

    // What the speaker has reached after this time, at the speed at which he reads.
    std::uint32_t token_after(double seconds) const;

private:
    struct ScriptWord {
        std::string folded;
        std::uint32_t token_index = 0;
    };

    // A stretch of the script that sounds like the end of what was heard.
    struct Alignment {
        // Behind its last word.
        std::size_t end = 0;
        // How many words were heard after it.
        std::size_t heard_after = 0;
        int score = 0;
        int matched = 0;
    };

    std::optional<Alignment> find(const std::vector<std::string>& heard) const;
    AlignKind move_to(std::size_t target, double now_s);
    std::uint32_t token_at(std::size_t word) const;
    std::size_t distance(std::size_t word) const;

    std::vector<ScriptWord> words;
    std::uint32_t token_count = 0;
    // The word that is expected next.
    std::size_t position = 0;
    float words_per_second = 2.5;
    std::optional<double> last_match_s;
};

}
