#include "privacy/detector/learning.h"

#include "privacy/detector/judgement.h"
#include "privacy/detector/rules.h"

#include <algorithm>
#include <set>

namespace vellamor::privacy
{

namespace
{

// Whether a stretch of the text has a datum that must be hidden; none where both answers are right.
std::optional<bool> has_datum(const Span& span, const std::vector<MarkedDatum>& data)
{
    const auto has = [&](bool is_sure) {
        return std::ranges::any_of(data, [&](const MarkedDatum& datum) {
            return datum.span.overlaps(span) && (datum.kind != "?") == is_sure;
        });
    };
    return has(true) ? std::optional(true) : has(false) ? std::nullopt : std::optional(false);
}

// Whether it is what was asked for.
std::optional<bool> answer(const Asked& asked, const std::vector<MarkedDatum>& data)
{
    if (asked.question == Question::TEXT || asked.question == Question::SENTENCE)
        return has_datum(asked.span, data);
    const auto datum =
        std::ranges::find_if(data, [&](const MarkedDatum& datum) { return datum.span.overlaps(asked.span); });
    if (datum == data.end())
        return false;
    if (datum->kind == "?")
        return std::nullopt;
    const bool is_home = asked.question == Question::HOME || asked.form.text == rules::ADDRESS_JUDGED.name;
    return is_home ? datum->kind == "direccion" : datum->kind != "nombre";
}

// Of somebody who is named in several places, one that is marked tells enough.
std::optional<bool> answer(const Person& person, const std::vector<MarkedDatum>& data)
{
    bool is_other = false;
    for (const Span& name : person.names)
        for (const MarkedDatum& datum : data)
            if (datum.span.overlaps(name)) {
                if (datum.kind == "nombre")
                    return true;
                is_other = true;
            }
    return is_other ? std::nullopt : std::optional(false);
}

}

learning::Lesson lesson_of(const std::vector<MarkedText>& texts)
{
    // The file is part of the program, and of each of its versions.
    constexpr float LEAST = 0.08f;
    // More would only learn by heart what these texts say.
    constexpr int ROUNDS = 5;
    learning::Lesson lesson({.least = LEAST, .rounds = ROUNDS});
    for (const auto& [text, data] : texts) {
        const NameReader reader(text);
        const Matches found = find_by_rules(reader);
        const Clues clues(text, found);
        const auto ask = [&](const Asked& asked) {
            if (const auto is_right = answer(asked, data)) {
                lesson.begin_example(static_cast<char>(asked.question), *is_right);
                clues.of(asked, [&](const Clue& clue) { lesson.add(clue); });
            }
        };
        for (const auto& questions : {asked_numbers(text, found), asked_parts(text)})
            std::ranges::for_each(questions, ask);
        for (const DetectorMatch& match : found)
            if (match.rule->category != PrivacyCategory::PERSON_NAME &&
                match.severity() != PrivacySeverity::LOW)
                ask(asked_find(match));
        // Nobody asks these of a text that tells of no patient.
        if (!data.empty())
            for (const auto& questions : {asked_rows(text), asked_words(text)})
                std::ranges::for_each(questions, ask);
        const std::vector<Person> people = people_in(reader, found);
        const Sentences sentences(text);
        std::set<std::size_t> with_names;
        for (const Person& person : people)
            for (const Span& name : person.names)
                with_names.insert(sentences.at(name.start));
        for (const std::size_t sentence : with_names)
            ask(sentences.asked(sentence));
        for (const Person& person : people)
            if (const auto is_right = answer(person, data)) {
                lesson.begin_example(static_cast<char>(Question::PERSON), *is_right);
                clues.of(person, reader.words,
                         [&](const Clue& clue, float share) { lesson.add(clue, share); });
            }
    }
    return lesson;
}

}
