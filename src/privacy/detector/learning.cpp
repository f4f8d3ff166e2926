#include "privacy/detector/learning.h"

#include "privacy/detector/judgement.h"
#include "privacy/detector/name_context.h"
#include "privacy/detector/rules.h"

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
constexpr float SHRINK = 0.02f;
// How many clues, of ten, an example hides in each round. So no clue comes to rely on others that new texts
// rarely have as well.
constexpr int HIDDEN_OF_TEN = 4;
// The mean of several runs, each in an order of its own, depends less on chance.
constexpr int RUNS = 8;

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
    if (asked.question == Question::PASSAGE)
        return std::ranges::any_of(data, [&](const MarkedDatum& datum) {
            return datum.span.overlaps(asked.span) && datum.kind != "?";
        });
    const auto datum =
        std::ranges::find_if(data, [&](const MarkedDatum& datum) { return datum.span.overlaps(asked.span); });
    if (datum == data.end())
        return false;
    if (datum->kind == "?")
        return std::nullopt;
    if (asked.question == Question::FIND)
        return asked.form.text != rules::ADDRESS_JUDGED.name || datum->kind == "direccion";
    if (asked.question == Question::PERSON)
        return datum->kind == "nombre" ? std::optional(true) : std::nullopt;
    return (datum->kind == "nombre") == (asked.question == Question::NAME);
}

// All names of people, marked or known by their words.
std::vector<Asked> asked_people(const NameReader& reader, const std::vector<MarkedDatum>& data)
{
    const auto& words = reader.words;
    const auto is_marked = [&](const Span& name) {
        return std::ranges::any_of(data, [&](const MarkedDatum& datum) { return datum.span.overlaps(name); });
    };
    std::vector<Asked> asked;
    for (std::size_t first = 0, end = 0; first < words.size(); first = end) {
        const auto goes_on = [&] {
            return end < words.size() && !words[end].known.is_no_name && !words[end - 1].known.is_no_name &&
                   (words[end].link == NameWord::Link::BLANK || words[end].link == NameWord::Link::PARTICLE);
        };
        bool is_known = false;
        do
            is_known |= words[end].known.is_sure_name() && !words[end].known.is_no_name;
        while (++end, goes_on());
        const Span name{words[first].span.start, words[end - 1].span.end};
        if (is_marked(name) ||
            (is_known && words[first].shape != NameWord::Shape::SMALL && !names_a_thing(reader.text, name)))
            asked.push_back(asked_person(words, name));
    }
    return asked;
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
        for (const auto& questions : {asked_names(reader.words), asked_numbers(text), asked_finds(found),
                                      asked_passages(text), asked_people(reader, data)})
            for (const Asked& asked : questions) {
                const auto is_right = answer(asked, data);
                if (!is_right)
                    continue;
                Example example{.answer = *is_right};
                clues.of(asked, [&](const Clue& clue) {
                    example.clues.push_back(
                        number_of(fmt::format("{} {} {} {}", static_cast<char>(asked.question),
                                              clue.kind.name, clue.first.text, clue.second.text)));
                });
                lesson.examples.push_back(std::move(example));
            }
    }
    // What was seen once may be chance.
    for (Example& example : lesson.examples)
        std::erase_if(example.clues, [&](std::uint32_t clue) { return seen[clue] < 2; });
    return lesson;
}

// Logistic regression, with steps that become smaller for each clue the more it has moved.
std::vector<Weight> weigh_clues(std::vector<Example>& examples, std::size_t clues, std::mt19937& random)
{
    std::vector<Weight> weights(clues);
    std::vector<std::uint32_t> shown;
    for (int round = 0; round < ROUNDS; ++round) {
        std::ranges::shuffle(examples, random);
        for (const auto& [known, answer] : examples) {
            shown.clear();
            std::ranges::copy_if(known, std::back_inserter(shown),
                                 [&](std::uint32_t) { return random() % 10 >= HIDDEN_OF_TEN; });
            float odds = 0;
            for (const std::uint32_t clue : shown)
                odds += weights[clue].value * 10 / (10 - HIDDEN_OF_TEN);
            const float error = 1 / (1 + std::exp(-odds)) - static_cast<float>(answer);
            for (const std::uint32_t clue : shown) {
                weights[clue].squares += error * error;
                weights[clue].value -= STEP * error / std::sqrt(weights[clue].squares);
            }
        }
        for (auto& [value, squares] : weights)
            value = std::abs(value) < SHRINK ? 0 : value - std::copysign(SHRINK, value);
    }
    return weights;
}

}

std::string learn_clues(const std::vector<MarkedText>& texts)
{
    auto [examples, clues] = prepare(texts);
    std::vector<float> means(clues.size());
    std::mt19937 random(1);
    for (int run = 0; run < RUNS; ++run) {
        const std::vector<Weight> weights = weigh_clues(examples, clues.size(), random);
        for (std::size_t clue = 0; clue < clues.size(); ++clue)
            means[clue] += weights[clue].value / RUNS;
    }
    std::string lines;
    for (std::size_t clue = 0; clue < clues.size(); ++clue)
        if (std::abs(means[clue]) >= 0.01f)
            lines += fmt::format("{} {:.2f}\n", clues[clue], means[clue]);
    return lines;
}

}
