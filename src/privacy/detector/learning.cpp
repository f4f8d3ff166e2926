#include "privacy/detector/learning.h"

#include "privacy/detector/judgement.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <random>

namespace vellamor::privacy
{

namespace
{

constexpr int ROUNDS = 10;
constexpr float STEP = 0.2f;
// What a weight loses after each round, so that clues that say little go.
constexpr float SHRINK = 0.05f;

struct Example {
    std::vector<std::uint32_t> clues;
    bool answer = false;
};

struct Weight {
    float value = 0;
    float squares = 1e-6f;
};

struct Lesson {
    std::vector<Example> examples;
    std::vector<std::string> clues;
};

// Whether it is what was asked for; none where both answers are right.
std::optional<bool> answer(const Asked& asked, const std::vector<MarkedDatum>& data)
{
    const auto datum =
        std::ranges::find_if(data, [&](const MarkedDatum& datum) { return datum.span.overlaps(asked.span); });
    if (datum == data.end())
        return false;
    if (datum->kind == "?")
        return std::nullopt;
    const bool is_name = datum->kind == "nombre";
    return asked.question == Question::FIND || is_name == (asked.question == Question::NAME);
}

Lesson prepare(const std::vector<MarkedText>& texts)
{
    Lesson lesson;
    std::map<std::string, std::uint32_t> numbers;
    std::vector<int> seen;
    const auto number_of = [&](const std::string& clue) {
        const auto [entry, is_new] = numbers.emplace(clue, static_cast<std::uint32_t>(numbers.size()));
        if (is_new) {
            lesson.clues.push_back(clue);
            seen.push_back(0);
        }
        ++seen[entry->second];
        return entry->second;
    };
    for (const auto& [text, data] : texts) {
        const NameReader reader(text);
        const Matches found = find_by_rules(reader);
        const Clues clues(text, found);
        for (const auto& questions : {asked_names(reader.words), asked_numbers(text), asked_finds(found)})
            for (const Asked& asked : questions) {
                const auto is_right = answer(asked, data);
                if (!is_right)
                    continue;
                Example example{.answer = *is_right};
                clues.of(asked, [&](const Clue& clue) {
                    example.clues.push_back(
                        number_of(fmt::format("{} {} {} {}", static_cast<char>(asked.question), clue.kind,
                                              clue.first.text, clue.second.text)));
                });
                lesson.examples.push_back(std::move(example));
            }
    }
    // What was seen once may be chance.
    for (Example& example : lesson.examples)
        std::erase_if(example.clues, [&](std::uint32_t clue) { return seen[clue] < 2; });
    return lesson;
}

}

// Logistic regression, with steps that become smaller for each clue the more it has moved.
std::string learn_clues(const std::vector<MarkedText>& texts)
{
    auto [examples, clues] = prepare(texts);
    std::vector<Weight> weights(clues.size());
    std::mt19937 random(1);
    for (int round = 0; round < ROUNDS; ++round) {
        std::ranges::shuffle(examples, random);
        for (const auto& [known, answer] : examples) {
            float odds = 0;
            for (const std::uint32_t clue : known)
                odds += weights[clue].value;
            const float error = 1 / (1 + std::exp(-odds)) - static_cast<float>(answer);
            for (const std::uint32_t clue : known) {
                weights[clue].squares += error * error;
                weights[clue].value -= STEP * error / std::sqrt(weights[clue].squares);
            }
        }
        for (auto& [value, squares] : weights)
            value = std::abs(value) < SHRINK ? 0 : value - std::copysign(SHRINK, value);
    }
    std::string lines;
    for (std::size_t clue = 0; clue < clues.size(); ++clue)
        if (std::abs(weights[clue].value) >= 0.01f)
            lines += fmt::format("{} {:.2f}\n", clues[clue], weights[clue].value);
    return lines;
}

}
