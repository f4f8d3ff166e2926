#include "privacy/detector/homes.h"

#include <algorithm>
#include <array>

namespace vellamor::privacy
{

std::vector<Span> find_homes(std::string_view text, const Clues& clues)
{
    // All are logarithms of odds. From here on a word rather tells a home, which few do.
    constexpr double LIKELY = -5;
    // However odd it is, a single word neither makes one nor ends it.
    constexpr double MOST = 7;
    // What else must speak for it where one begins or ends.
    constexpr double CHANGE = 2.5;

    const std::vector<Asked> words = asked_words(text);
    const std::vector<double> odds = judge(clues, words);
    // Of all ways to part the text into homes and the rest the likeliest, where this word is outside of one
    // and where it is within. Of both is remembered where the word before was.
    std::array<double, 2> likeliest{0, -CHANGE};
    std::vector<std::array<bool, 2>> was_within;
    for (const double word : odds) {
        const auto [outside, within] = likeliest;
        was_within.push_back({within - CHANGE > outside, within > outside - CHANGE});
        likeliest = {std::max(outside, within - CHANGE),
                     std::max(within, outside - CHANGE) + std::clamp(word - LIKELY, -MOST, MOST)};
    }

    std::vector<Span> homes;
    bool is_within = likeliest[1] > likeliest[0];
    bool is_next_within = false;
    for (std::size_t word = words.size(); word-- > 0;) {
        if (is_within && is_next_within)
            homes.back().start = words[word].span.start;
        else if (is_within)
            homes.push_back(words[word].span);
        is_next_within = is_within;
        is_within = was_within[word][is_within];
    }
    std::ranges::reverse(homes);
    return homes;
}

}
