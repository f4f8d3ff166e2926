#include "analysis/prompter/script_follower.h"

#include "core/text.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace vellamor::analysis
{

namespace
{

// How far around the speaker's place he is looked for, in words.
constexpr std::size_t WORDS_BACK = 25;
constexpr std::size_t WORDS_AHEAD = 90;
constexpr std::size_t MOST_HEARD = 14;
// The last words that were heard may not be in the script.
constexpr std::size_t MOST_HEARD_AFTER = 2;
// A smaller step back is an inaccuracy.
constexpr std::size_t STEP_BACK = 3;
constexpr float LEAST_SPEED = 1;
constexpr float MOST_SPEED = 5;

// Also for numbers and opposites: one that was misheard still tells where the speaker is.
bool sounds_like(std::string_view heard, std::string_view written)
{
    if (heard == written)
        return true;
    const std::size_t shorter = std::min(text::length(heard), text::length(written));
    return shorter >= 5 && spoken::within_edit_distance(heard, written, shorter > 8 ? 2 : 1);
}

}

ScriptFollower::ScriptFollower(std::string_view text)
{
    for (const std::string_view token : text::split_white_space(text)) {
        if (std::string folded = spoken::plain_letters(token); !folded.empty())
            words.push_back({std::move(folded), token_count});
        ++token_count;
    }
}

void ScriptFollower::seek_token(std::uint32_t token)
{
    position = std::ranges::lower_bound(words, token, {}, &ScriptWord::token_index) - words.begin();
    last_match_s.reset();
}

AlignStep ScriptFollower::align_words(std::string_view text, double now_s)
{
    std::vector<std::string> heard = spoken::plain_words(text);
    if (heard.size() > MOST_HEARD)
        heard.erase(heard.begin(), heard.end() - MOST_HEARD);
    if (heard.empty() || words.empty())
        return {token_at(position), 0, AlignKind::IDLE};

    const auto found = find(heard);
    const auto count = static_cast<int>(heard.size());
    const float share = found ? static_cast<float>(found->matched) / static_cast<float>(count) : 0;
    // A single word says something only where the script begins.
    if (!found || found->matched < std::min(count, 3) || share < 0.5F || (count == 1 && position > 0))
        return {token_at(position), share, AlignKind::NO_MATCH};
    const AlignKind kind = move_to(std::min(found->end + found->heard_after, words.size()), now_s);
    return {token_at(position), share, kind};
}

// Words that agree count for a place; wrong, missing and additional ones count against it.
std::optional<ScriptFollower::Alignment> ScriptFollower::find(const std::vector<std::string>& heard) const
{
    struct Cell {
        int score = 0;
        int matched = 0;
    };

    const std::size_t first = position - std::min(position, WORDS_BACK);
    const std::size_t last = std::min(words.size(), position + WORDS_AHEAD);
    const auto nearby = std::span(words).subspan(first, last - first);

    std::optional<Alignment> best;
    std::vector<Cell> above(nearby.size() + 1);
    std::vector<Cell> row(nearby.size() + 1);
    for (std::size_t index = 0; index < heard.size(); ++index) {
        const std::size_t heard_after = heard.size() - index - 1;
        for (std::size_t place = 0; place < nearby.size(); ++place) {
            const bool agrees = sounds_like(heard[index], nearby[place].folded);
            Cell cell = {above[place].score + (agrees ? 2 : -1), above[place].matched + (agrees ? 1 : 0)};
            for (const Cell& skipping : {above[place + 1], row[place]})
                if (skipping.score - 1 > cell.score)
                    cell = {skipping.score - 1, skipping.matched};
            row[place + 1] = cell.score > 0 ? cell : Cell();

            const std::size_t end = first + place + 1;
            if (heard_after <= MOST_HEARD_AFTER && cell.score > 0 &&
                (!best || cell.score > best->score ||
                 (cell.score == best->score && distance(end) < distance(best->end))))
                best = {end, heard_after, cell.score, cell.matched};
        }
        std::swap(above, row);
    }
    return best;
}

AlignKind ScriptFollower::move_to(std::size_t target, double now_s)
{
    const std::optional<double> before = std::exchange(last_match_s, now_s);
    if (target + STEP_BACK < position) {
        position = target;
        return AlignKind::JUMP_BACK;
    }
    if (target > position + static_cast<std::size_t>(4 * words_per_second) + 12) {
        position = target;
        return AlignKind::JUMP_FORWARD;
    }
    if (target > position) {
        if (const double passed = now_s - before.value_or(now_s); passed > 0.3) {
            const float speed = static_cast<float>(target - position) / static_cast<float>(passed);
            words_per_second = std::clamp(0.4F * speed + 0.6F * words_per_second, LEAST_SPEED, MOST_SPEED);
        }
        position = target;
    }
    return AlignKind::FOLLOW;
}

std::uint32_t ScriptFollower::token_after(double seconds) const
{
    return token_at(position + static_cast<std::size_t>(std::lround(seconds * words_per_second)));
}

std::uint32_t ScriptFollower::token_at(std::size_t word) const
{
    return word < words.size() ? words[word].token_index : token_count;
}

std::size_t ScriptFollower::distance(std::size_t word) const
{
    return std::max(word, position) - std::min(word, position);
}

}
