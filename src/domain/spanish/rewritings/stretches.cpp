/*
 * Divides an original and its variant into stretches that can be judged one by one. The sentences
 * of both are first paired in order by the terms they share, then the places between pairs where a
 * stretch may end are priced, and divide goes from front to back and takes the cheapest end within
 * reach each time. Sentences that moved are looked up in the whole original and added. The results
 * are pointers into the two texts, which have to outlive them.
 */
#include "domain/spanish/rewritings/stretches.h"

#include "core/text.h"

#include <algorithm>

namespace vellamor::compared
{

namespace
{

// Most rewritings keep the order, but for neighbours.
constexpr std::ptrdiff_t GAP = 3;

// From 0 to 1.
double likeness(const Sentence& a, const Sentence& b)
{
    // Spares comparing the terms one by one where the sentences have no beginning in common.
    if ((a.beginnings & b.beginnings).none())
        return 0;
    const auto shared =
        std::ranges::count_if(a.terms, [&](const Term& term) { return speaks_of(b, term.word); });
    // Measured by the shorter one, so a sentence that was split or shortened still scores high: 3
    // shared terms of 3 and 9 give 1, of 4 and 9 give 0.75.
    return static_cast<double>(shared) / static_cast<double>(std::min(a.terms.size(), b.terms.size()));
}

std::size_t count_words(const Text& text)
{
    std::size_t count = 0;
    for (const Sentence& sentence : text)
        count += sentence.words.size();
    return count;
}

}

Sentences all_of(const Text& text)
{
    Sentences sentences;
    for (const Sentence& sentence : text)
        sentences.push_back(&sentence);
    return sentences;
}

std::string joined(const Sentences& sentences)
{
    std::vector<std::string_view> texts;
    for (const Sentence* sentence : sentences)
        texts.push_back(sentence->text);
    return text::join(texts, " ");
}

bool stands_in(const Text& text, const Sentence& sentence)
{
    return std::ranges::find(text, sentence.text, &Sentence::text) != text.end();
}

const Sentence* most_like(const Sentence& sentence, const Sentences& others, const Sentence* last)
{
    constexpr double LEAST = 0.25;
    constexpr double NEARER = 1.5;
    const Sentence* best = nullptr;
    double most = LEAST;
    for (const Sentence* other : others) {
        // A distance between pointers, so last has to point into the same text as the others.
        const bool is_near = last && std::abs(other - last) <= GAP;
        // Being near lifts a likeness of 0.2 to 0.3, which is then enough, and lets 0.4 win over
        // 0.5 from afar. Of equals the first stays, as only more than the best so far replaces it.
        if (const double like = likeness(sentence, *other) * (is_near ? NEARER : 1); like > most) {
            best = other;
            most = like;
        }
    }
    return best;
}

namespace
{

using Place = std::pair<std::size_t, std::size_t>;

// Pairs of sentences that stand for each other, in the order of both texts.
std::vector<Place> align(const Text& original, const Text& variant)
{
    constexpr double LEAST = 0.25;
    const std::size_t width = variant.size() + 1;
    // Holds for the first i sentences of one text and the first j of the other the greatest sum of
    // likeness that pairs in order can reach. Row and column 0 stand for no sentences and stay 0.
    std::vector<float> best((original.size() + 1) * width);
    const auto at = [&](std::size_t i, std::size_t j) -> float& { return best[i * width + j]; };
    const auto like = [&](std::size_t i, std::size_t j) {
        const double share = likeness(original[i], variant[j]);
        return static_cast<float>(share < LEAST ? 0 : share);
    };
    for (std::size_t i = 1; i <= original.size(); ++i)
        for (std::size_t j = 1; j <= variant.size(); ++j)
            at(i, j) = std::max({at(i - 1, j), at(i, j - 1), at(i - 1, j - 1) + like(i - 1, j - 1)});
    std::vector<Place> pairs;
    // Walks back from the full texts. The values were copied from the greatest neighbour, so
    // comparing floats for equality holds here. Sentences with no likeness are never paired, since
    // their cell equals one beside it. If two originals are equally like one sentence, the later
    // is passed over and the earlier gets the pair.
    for (std::size_t i = original.size(), j = variant.size(); i > 0 && j > 0;) {
        if (at(i, j) == at(i - 1, j))
            --i;
        else if (at(i, j) == at(i, j - 1))
            --j;
        else
            pairs.emplace_back(--i, --j);
    }
    std::ranges::reverse(pairs);
    return pairs;
}

// Behind which sentences of both a stretch may end: best where both have a paragraph there, and where none is
// passed over.
struct Cut {
    // The first sentences that no longer belong to the stretch: {8, 7} ends it behind original 7
    // and variant 6, counted from 0.
    Place place;
    double cost = 0;
};

std::vector<Cut> cuts_between(const std::vector<Place>& pairs, const Text& original, const Text& variant)
{
    constexpr double PASSED = 1;
    std::vector<Cut> cuts;
    for (std::size_t pair = 1; pair < pairs.size(); ++pair) {
        const auto [from, since] = pairs[pair - 1];
        const auto [to, until] = pairs[pair];
        const auto paragraph = [](const Text& text, std::size_t first, std::size_t last) {
            while (first <= last && !text[first].begins_paragraph)
                ++first;
            // One past last if no paragraph begins in that range.
            return first;
        };
        const std::size_t here = paragraph(original, from + 1, to);
        const std::size_t there = paragraph(variant, since + 1, until);
        // Unpaired sentences of both texts between the two pairs. From (3, 3) to (6, 4) that is 3
        // + 1 - 2 = 2, so a cut there costs 3. It can't fall below 0, as both places grow from
        // pair to pair.
        const std::size_t passed = to - from + until - since - 2;
        if (here <= to && there <= until)
            cuts.push_back({{here, there}, 0});
        else
            cuts.push_back({{to, until}, PASSED * static_cast<double>(1 + passed)});
    }
    // The end of both texts can always be chosen, so the list is never empty and the last stretch
    // takes in what follows the last pair.
    cuts.push_back({{original.size(), variant.size()}, 0});
    return cuts;
}

}

std::vector<Stretch> divide(const Text& original, const Text& variant)
{
    constexpr std::size_t SHORT = 6;
    // How many sentences the passages have from which it was learned what a change looks like.
    constexpr double LENGTH = 4;
    constexpr double LONGEST = 8;
    const Sentences known = all_of(original);
    // Less than half of it only tells some of its sentences.
    const bool is_part = 2 * count_words(variant) < count_words(original);
    // An original of up to six sentences is compared whole, unless the variant has more than
    // twelve or less than half as many words.
    if (original.size() <= SHORT && variant.size() <= 2 * SHORT && !is_part)
        return {{known, all_of(variant)}};
    const auto pairs = align(original, variant);
    if (pairs.empty())
        return {};
    std::vector<bool> is_kept(original.size());
    std::vector<bool> is_known(variant.size());
    for (const auto& [from, to] : pairs)
        is_kept[from] = is_known[to] = true;
    const auto cuts = cuts_between(pairs, original, variant);
    std::vector<Stretch> stretches;
    Place start;
    for (auto cut = cuts.begin(); cut != cuts.end();) {
        const auto cost = [&](const Cut& end) {
            // Counted in sentences of the variant. A paragraph after 6 of them costs 0 + 2 / 2 =
            // 1, as much as a plain cut after 4 with none passed over, and then the earlier is
            // taken. A paragraph after 5 costs 0.5 and wins.
            const auto length = static_cast<double>(end.place.second - start.second);
            return end.cost + std::abs(length - LENGTH) / 2;
        };
        // Starts behind cut, so there is at least one end to choose, even if it makes the stretch
        // longer than LONGEST. Without that the loop could stand still.
        const auto last = std::find_if(cut + 1, cuts.end(), [&](const Cut& end) {
            return static_cast<double>(end.place.second - start.second) > LONGEST;
        });
        const auto best = std::min_element(
            cut, last, [&](const Cut& one, const Cut& other) { return cost(one) < cost(other); });
        Stretch stretch;
        for (std::size_t at = start.second; at < best->place.second; ++at) {
            // Goes in whether or not anything in the original is like it.
            stretch.variant.push_back(&variant[at]);
            // What has moved is compared with what it was.
            if (!is_known[at])
                if (const Sentence* moved = most_like(variant[at], known))
                    stretch.original.push_back(moved);
        }
        // A few that were left out belong to it too, a part of the text doesn't.
        for (std::size_t at = start.first, left_out = 0; at < best->place.first; ++at) {
            // Runs of up to three left out sentences stay. At the fourth, the resize takes back
            // all four, and each further one is removed as soon as it was added. Moved sentences
            // were added before this loop, so they aren't touched.
            left_out = is_kept[at] ? 0 : left_out + 1;
            stretch.original.push_back(&original[at]);
            if (left_out == GAP + 1)
                stretch.original.resize(stretch.original.size() - left_out);
            else if (left_out > GAP)
                stretch.original.pop_back();
        }
        // A moved sentence may also lie within this range. Sorting the pointers restores the order
        // of the text and brings doubles together, which unique needs.
        std::ranges::sort(stretch.original);
        const auto repeated = std::ranges::unique(stretch.original);
        stretch.original.erase(repeated.begin(), repeated.end());
        // With one side empty there is nothing to compare. The start moves on all the same.
        if (!stretch.original.empty() && !stretch.variant.empty())
            stretches.push_back(std::move(stretch));
        start = best->place;
        cut = best + 1;
    }
    return stretches;
}

}
