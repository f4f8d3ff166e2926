#include "core/learning/clues.h"

#include "core/text.h"

#include <algorithm>
#include <bit>

namespace vellamor::learning
{

std::string at_most(std::ptrdiff_t count, std::ptrdiff_t most)
{
    return std::to_string(std::min(count, most));
}

Weights::Weights(std::string_view lines)
    // A third stays free.
    : table(std::bit_ceil<std::size_t>(std::ranges::count(lines, '\n') * 4 / 3 + 2))
{
    constexpr std::size_t PARTS = 5;
    std::vector<std::string_view> clue;
    for (const std::string_view line : text::split(lines, '\n')) {
        const auto parts = text::split(line, ' ');
        const bool goes_on = parts[0].size() == 1 && text::is_digit(parts[0][0]);
        const std::size_t same = goes_on ? parts[0][0] - '0' : 0;
        if (clue.size() < same || same + parts.size() - goes_on != PARTS)
            continue;
        clue.resize(same);
        clue.insert(clue.end(), parts.begin() + goes_on, parts.end());
        const std::uint64_t hash = hash_of(clue[0][0], hash_of(clue[1]), hash_of(clue[2]), hash_of(clue[3]));
        table[place_of(hash)] = {hash_of_entry(hash), text::to_number<float>(clue[4]).value_or(0)};
    }
}

}
