#include "privacy/detector/homes.h"

#include <algorithm>
#include <array>

namespace vellamor::privacy
{

namespace
{

// All are logarithms of odds. From here on a word rather tells a home, which few do.
constexpr double LIKELY = -5;
// However odd it is, a single word neither makes one nor ends it.
constexpr double MOST = 7;
// What else must speak for it where one begins or ends.
constexpr double CHANGE = 2.5;

// That each word belongs to a home. A few of them are asked first, since most are far from any.
std::vector<double> judge_words(const std::vector<Asked>& words, const Clues& clues)
{
    constexpr std::size_t APART = 4;
    std::vector<double> odds(words.size(), LIKELY - MOST);
    std::vector<bool> is_asked(words.size());
    const auto ask = [&](std::size_t word) {
        if (!is_asked[word])
            odds[word] = judge(clues, {words[word]}).front();
        is_asked[word] = true;
    };
    for (std::size_t word = 0; word < words.size(); word += APART) {
        ask(word);
        if (odds[word] > LIKELY)
            for (std::size_t near = word - std::min(word, APART - 1);
                 near < std::min(word + APART, words.size()); ++near)
                ask(near);
    }
    return odds;
}

}

std::vector<Span> find_homes(std::string_view text, const Clues& clues)
{
    const std::vector<Asked> words = asked_words(text);
    const std::vector<double> odds = judge_words(words, clues);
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
