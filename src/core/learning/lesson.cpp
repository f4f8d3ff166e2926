#include "core/learning/lesson.h"

#include "core/text.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>
#include <future>
#include <random>
#include <span>

namespace vellamor::learning
{

namespace
{

// The mean of several runs, each in an order of its own, depends less on chance.
constexpr int RUNS = 8;
constexpr float STEP = 0.2f;

}

void Lesson::begin_example(char question, bool answer, bool repeats)
{
    asked = question;
    repeats_others = repeats;
    examples.push_back({.clues = {}, .answer = answer});
    sum = hash_with(sum, static_cast<std::uint64_t>(question) ^ (answer ? 0x100 : 0));
}

void Lesson::begin_part()
{
    examples.push_back({.clues = {}, .answer = examples.back().answer, .is_part = true});
    sum = hash_with(sum, 1);
}

std::uint32_t Lesson::number_of(const Clue& clue)
{
    const auto [entry, is_new] =
        numbers.try_emplace(hash_of(asked, clue), static_cast<std::uint32_t>(numbers.size()));
    const std::uint32_t number = entry->second;
    sum = hash_with(sum, number);
    if (is_new) {
        names.push_back(fmt::format("{} {} {} {}", asked, clue.kind.name, clue.first.text, clue.second.text));
        seen.push_back(0);
        latest.emplace_back();
        sum ^= hash_of(names.back());
    }
    return number;
}

void Lesson::add(const Clue& clue)
{
    const std::uint32_t number = number_of(clue);
    seen[number] += !repeats_others;
    examples.back().clues.push_back({number, clue.kind.strength});
}

void Lesson::add(const Clue& clue, float share)
{
    const std::uint32_t number = number_of(clue);
    auto& clues = examples.back().clues;
    auto& [example, place] = latest[number];
    if (example != examples.size()) {
        example = examples.size();
        place = clues.size();
        seen[number] += !repeats_others;
        clues.push_back({number, 0});
    }
    clues[place].strength += clue.kind.strength * share;
}

std::string Lesson::name() const
{
    return fmt::format("{} examples, {:016x}", examples.size(), sum);
}

std::string Lesson::learn() const
{
    std::vector<float> means(names.size());
    if (manner.trust > 0) {
        // They err in different examples, and their mean errs less.
        means = weigh_exactly(0);
        const std::vector<float> others = weigh_exactly(0.6f);
        for (std::size_t clue = 0; clue < means.size(); ++clue)
            means[clue] = (means[clue] + others[clue]) / 2;
    } else {
        std::vector<std::future<std::vector<float>>> runs;
        for (std::uint32_t run = 1; run <= RUNS; ++run)
            runs.push_back(std::async(std::launch::async, [this, run] { return weigh(run); }));
        for (auto& run : runs) {
            const std::vector<float> weights = run.get();
            for (std::size_t clue = 0; clue < means.size(); ++clue)
                means[clue] += weights[clue] / RUNS;
        }
    }
    std::vector<std::pair<std::string_view, float>> told;
    for (std::size_t clue = 0; clue < means.size(); ++clue)
        if (seen[clue] >= manner.fewest && std::abs(means[clue]) >= manner.least)
            told.emplace_back(names[clue], means[clue]);
    std::ranges::sort(told);
    std::string lines = name() + '\n';
    std::vector<std::string_view> last;
    for (const auto& [clue, weight] : told) {
        const auto parts = text::split(clue, ' ');
        const auto [differs, other] = std::ranges::mismatch(parts, last);
        if (const auto same = differs - parts.begin(); same > 0)
            lines += fmt::format("{} ", same);
        // ".31" and "-.31"
        std::string figure = fmt::format("{:.2f}", weight);
        if (const std::size_t first = weight < 0 ? 1 : 0; figure[first] == '0')
            figure.erase(first, 1);
        lines += fmt::format("{} {}\n", fmt::join(differs, parts.end(), " "), figure);
        last = parts;
    }
    return lines;
}

// Logistic regression, with steps that become smaller for each clue the more it has moved.
std::vector<float> Lesson::weigh(std::uint32_t seed) const
{
    struct Part {
        std::vector<KnownClue> shown;
        float chance = 0;
    };

    std::vector<const Example*> ordered;
    for (const Example& example : examples)
        if (!example.is_part)
            ordered.push_back(&example);
    std::vector<float> weights(names.size());
    std::vector<float> squares(names.size(), 1e-6f);
    std::vector<Part> parts;
    std::mt19937 random(seed);
    const auto hidden = static_cast<std::uint32_t>(manner.hidden_of_ten);
    for (int round = 0; round < manner.rounds; ++round) {
        std::ranges::shuffle(ordered, random);
        for (const Example* const example : ordered) {
            std::size_t count = 0;
            float none = 1;
            for (const Example* part = example;
                 part == example || (part <= &examples.back() && part->is_part); ++part) {
                if (++count > parts.size())
                    parts.emplace_back();
                auto& [shown, chance] = parts[count - 1];
                shown.clear();
                std::ranges::copy_if(part->clues, std::back_inserter(shown), [&](const KnownClue& clue) {
                    return seen[clue.number] >= manner.fewest && random() % 10 >= hidden;
                });
                float odds = 0;
                for (const auto& [clue, strength] : shown)
                    odds += weights[clue] * strength * 10 / (10 - static_cast<float>(manner.hidden_of_ten));
                chance = 1 / (1 + std::exp(-odds));
                none *= 1 - chance;
            }
            for (const auto& [shown, chance] : std::span(parts).first(count)) {
                constexpr float LEAST = 1e-6f;
                // The likelier a part is the one that is so, the more it is to blame or to praise.
                const float error = count == 1 || !example->answer
                                        ? chance - static_cast<float>(example->answer)
                                        : -chance * none / std::max(1 - none, LEAST);
                for (const auto& [clue, strength] : shown) {
                    const float slope = error * strength;
                    squares[clue] += slope * slope;
                    weights[clue] -= STEP * slope / std::sqrt(squares[clue]);
                }
            }
        }
        for (float& weight : weights)
            weight = std::abs(weight) < manner.shrink ? 0 : weight - std::copysign(manner.shrink, weight);
    }
    return weights;
}

// Logistic regression with a penalty on the squares of the weights, which are the sum of what each example
// adds to its clues. In turn, each adds as much as is best while the others stay. The penalty may be milder
// for clues that few examples have.
std::vector<float> Lesson::weigh_exactly(float for_rare) const
{
    constexpr int ROUNDS = 10;
    constexpr int STEPS = 20;
    constexpr float COMMON = 100;

    struct Share {
        const Example* example;
        double size;
        double added;
    };

    const double most = manner.trust;
    std::vector<float> mildness;
    for (const int count : seen)
        mildness.push_back(std::pow(COMMON / static_cast<float>(count), for_rare));
    std::vector<float> weights(names.size());
    const auto add = [&](const Example& example, double amount) {
        for (const auto& [clue, strength] : example.clues)
            weights[clue] +=
                static_cast<float>(example.answer ? amount : -amount) * strength * mildness[clue];
    };
    std::vector<Share> shares;
    for (const Example& example : examples) {
        Share share = {&example, 0, most / 1000};
        for (const auto& [clue, strength] : example.clues)
            share.size += strength * strength * mildness[clue];
        add(example, share.added);
        shares.push_back(share);
    }
    std::mt19937 random(1);
    for (int round = 0; round < ROUNDS; ++round) {
        std::ranges::shuffle(shares, random);
        for (Share& share : shares) {
            double odds = 0;
            for (const auto& [clue, strength] : share.example->clues)
                odds += weights[clue] * strength;
            if (!share.example->answer)
                odds = -odds;
            double added = share.added;
            for (int step = 0; step < STEPS; ++step) {
                const double slope =
                    std::log(added / (most - added)) + share.size * (added - share.added) + odds;
                const double next = added - slope / (most / (added * (most - added)) + share.size);
                // It stays between 0 and the most that one may add.
                const double last = std::exchange(added, next <= 0      ? added / 10
                                                         : next >= most ? most - (most - added) / 10
                                                                        : next);
                if (std::abs(added - last) < most * 1e-6)
                    break;
            }
            add(*share.example, added - std::exchange(share.added, added));
        }
    }
    return weights;
}

}
