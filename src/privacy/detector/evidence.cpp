#include "privacy/detector/evidence.h"

#include <algorithm>

namespace vellamor::privacy
{

const ClueWord Evidence::NOTHING;

const std::array<ClueWord, 2 * Evidence::MOST + 2> Evidence::MARKS = [] {
    std::array<ClueWord, 2 * MOST + 2> marks;
    for (int mark = 0; mark < static_cast<int>(marks.size()); ++mark)
        marks[mark] = std::to_string(mark - MOST);
    return marks;
}();

Evidence::Evidence(const NameReader& reader, const Matches& found)
    : text(reader.text), clues(text, found), people(people_in(reader, found)), sentences(text)
{
    const std::vector<Asked> asked = asked_parts(text);
    const std::vector<double> odds_of_parts = privacy::judge(clues, asked);
    for (std::size_t part = 0; part < asked.size(); ++part)
        parts.emplace_back(asked[part].span.end, odds_of_parts[part]);
    for (const Person& person : people) {
        odds.push_back(privacy::judge(clues, person, reader.words));
        if (odds.back() > odds[first]) {
            second_odds = odds[first];
            first = odds.size() - 1;
        } else if (odds.size() > 1)
            second_odds = std::max(second_odds, odds.back());
    }
}

double Evidence::judge(std::size_t person) const
{
    double sum = 0;
    of(person, [&](const Clue& clue, float share) {
        sum += share * weights()(static_cast<char>(Question::PERSON), clue);
    });
    return sum;
}

std::vector<double> Evidence::judge(const std::vector<Asked>& asked) const
{
    std::vector<double> judged = privacy::judge(clues, asked);
    for (std::size_t number = 0; number < asked.size(); ++number) {
        double sum = 0;
        of(asked[number], judged[number], [&](const Clue& clue, float share) {
            sum += share * weights()(static_cast<char>(asked[number].question), clue);
        });
        judged[number] = sum;
    }
    return judged;
}

bool Evidence::may_tell_of_patient() const
{
    constexpr double LEAST = -2;
    return std::ranges::any_of(parts, [](const auto& part) { return part.second > LEAST; }) ||
           (!people.empty() && odds[first] > LEAST);
}

double Evidence::odds_of_text(std::size_t place) const
{
    return std::ranges::upper_bound(parts, place, {}, &std::pair<std::size_t, double>::first)->second;
}

double Evidence::odds_of_sentence(std::size_t place) const
{
    const std::size_t sentence = sentences.at(place);
    const auto [known, is_new] = odds_of_sentences.try_emplace(sentence);
    if (is_new)
        known->second = privacy::judge(clues, {sentences.asked(sentence)}).front();
    return known->second;
}

}
