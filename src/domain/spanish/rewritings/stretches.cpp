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
    if ((a.beginnings & b.beginnings).none())
        return 0;
    const auto shared =
        std::ranges::count_if(a.terms, [&](const Term& term) { return speaks_of(b, term.word); });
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

const Sentence* most_like(const Sentence& sentence, const Sentences& others, const Sentence* last)
{
    constexpr double LEAST = 0.25;
    constexpr double NEARER = 1.5;
    const Sentence* best = nullptr;
    double most = LEAST;
    for (const Sentence* other : others) {
        const bool is_near = last && std::abs(other - last) <= GAP;
        if (const double like = likeness(sentence, *other) * (is_near ? NEARER : 1); like > most) {
            best = other;
            most = like;
        }
    }
    return best;
}

std::vector<Stretch> divide(const Text& original, const Text& variant)
{
    constexpr std::size_t SHORT = 6;
    constexpr std::size_t STEP = 4;
    const Sentences known = all_of(original);
    // Less than half of it only tells some of its sentences.
    const bool is_part = 2 * count_words(variant) < count_words(original);
    if (original.size() <= SHORT && variant.size() <= 2 * SHORT && !is_part)
        return {{known, all_of(variant)}};
    std::vector<Stretch> stretches;
    const Sentence* last = nullptr;
    for (std::size_t start = 0; start < variant.size(); start += STEP) {
        Stretch stretch;
        for (std::size_t at = start; at < std::min(start + STEP, variant.size()); ++at)
            if (const Sentence* same = most_like(variant[at], known, last)) {
                stretch.variant.push_back(&variant[at]);
                stretch.original.push_back(same);
                last = same;
            }
        if (stretch.original.empty())
            continue;
        // What was left out in between belongs to it too.
        std::ranges::sort(stretch.original);
        const auto repeated = std::ranges::unique(stretch.original);
        stretch.original.erase(repeated.begin(), repeated.end());
        Sentences whole;
        for (const Sentence* sentence : stretch.original) {
            if (!whole.empty() && sentence - whole.back() <= GAP)
                while (whole.back() + 1 != sentence)
                    whole.push_back(whole.back() + 1);
            whole.push_back(sentence);
        }
        stretch.original = std::move(whole);
        stretches.push_back(std::move(stretch));
    }
    return stretches;
}

}
