#pragma once

#include "privacy/detector/judgement.h"

#include <algorithm>
#include <array>
#include <unordered_map>

namespace vellamor::privacy
{

// What is judged by its own surroundings is judged once more together with what is known of the whole text:
// who is named in one that tells of no patient is rather none. How much each judgement counts then was
// learned from texts that had taught none of them.
class Evidence
{
public:
    Evidence(const NameReader& reader, const Matches& found);

    // The logarithm of the odds that she must not be recognised, by her number among the people.
    double judge(std::size_t person) const;
    // Or that what was asked is so.
    std::vector<double> judge(const std::vector<Asked>& asked) const;

    // Calls take(clue, share) for each judgement that counts.
    template <class Take>
    void of(std::size_t person, const Take& take) const;
    template <class Take>
    void of(const Asked& asked, double odds, const Take& take) const;

    // Whether it may tell of a patient at all.
    bool may_tell_of_patient() const;

    const std::vector<Person>& everybody() const { return people; }

    const Clues& all_clues() const { return clues; }

private:
    // Odds lie between two marks, of which the nearer one counts more. So none of them changes everything.
    template <class Take>
    static void take_odds(ClueKind kind, double odds, const Take& take);
    template <class Take>
    void take_common(std::size_t place, const Take& take) const;

    double odds_of_text(std::size_t place) const;
    double odds_of_sentence(std::size_t place) const;

    static constexpr int MOST = 8;
    static const std::array<ClueWord, 2 * MOST + 2> MARKS;
    static const ClueWord NOTHING;

    const std::string_view text;
    const Clues clues;
    const std::vector<Person> people;
    const Sentences sentences;
    // Where each part of the text ends, and that it tells of a patient.
    std::vector<std::pair<std::size_t, double>> parts;
    // Of each of the people, that she is one.
    std::vector<double> odds;
    // The number of whom these are highest, and the highest of the others.
    std::size_t first = 0;
    double second_odds = -MOST;
    // Of those that were asked about.
    mutable std::unordered_map<std::size_t, double> odds_of_sentences;
};

template <class Take>
void Evidence::take_odds(ClueKind kind, double odds, const Take& take)
{
    const double place = std::clamp<double>(odds, -MOST, MOST) + MOST;
    const auto mark = static_cast<std::size_t>(place);
    const auto share = static_cast<float>(place - static_cast<double>(mark));
    take(Clue{kind, MARKS[mark], NOTHING}, 1 - share);
    take(Clue{kind, MARKS[mark + 1], NOTHING}, share);
}

template <class Take>
void Evidence::take_common(std::size_t place, const Take& take) const
{
    constexpr double MIDDLING = 500;
    take_odds("odds-text", odds_of_text(place), take);
    take_odds("odds-length", 2 * std::log(static_cast<double>(text.size()) / MIDDLING), take);
}

template <class Take>
void Evidence::of(std::size_t person, const Take& take) const
{
    // Who is surely no patient needs no closer look.
    constexpr double DOUBTFUL = -5;
    double sentence = -MOST;
    if (odds[person] > DOUBTFUL)
        for (const Span& name : people[person].names)
            sentence = std::max(sentence, odds_of_sentence(name.start));
    take_odds("odds", odds[person], take);
    take_odds("odds-sentence", sentence, take);
    take_odds("odds-other", person == first ? second_odds : odds[first], take);
    take_common(people[person].names.front().start, take);
}

template <class Take>
void Evidence::of(const Asked& asked, double odds_of_asked, const Take& take) const
{
    take_odds("odds", odds_of_asked, take);
    take_odds("odds-other", people.empty() ? -MOST : odds[first], take);
    take_common(asked.span.start, take);
}

}
