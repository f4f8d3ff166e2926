#include "privacy/detector/learning.h"

#include "privacy/detector/evidence.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/text_length.h"

#include <algorithm>
#include <future>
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

// Tells of a patient in a few words.
bool is_brief(const MarkedText& marked)
{
    constexpr std::size_t LONGEST = 220;
    return marked.text.size() < LONGEST && marked.text.find('\n') == std::string::npos &&
           std::ranges::any_of(marked.data, [](const MarkedDatum& datum) { return datum.kind == "nombre"; });
}

// In the middle, between two lines or within one.
MarkedText put_into(const MarkedText& told, const MarkedText& innocent, bool within_line)
{
    const std::string_view mark = within_line ? ". " : "\n";
    const std::size_t place =
        std::min(innocent.text.find(mark, innocent.text.size() / 2), innocent.text.size());
    const std::string before = innocent.text.substr(0, place) + std::string(mark);
    MarkedText both{before + told.text + innocent.text.substr(place), told.data, innocent.writer};
    for (MarkedDatum& datum : both.data)
        datum.span = {datum.span.start + before.size(), datum.span.end + before.size()};
    return both;
}

std::vector<Asked> asked_finds(const Matches& found)
{
    std::vector<Asked> asked;
    for (const DetectorMatch& match : found)
        if (match.rule->category != PrivacyCategory::PERSON_NAME && match.severity() != PrivacySeverity::LOW)
            asked.push_back(asked_find(match));
    return asked;
}

// The texts, and behind them what is made of them.
std::vector<MarkedText> with_mentions(std::vector<MarkedText> texts)
{
    std::ranges::move(mentions_made_of(texts), std::back_inserter(texts));
    return texts;
}

// What is made of all judgements of the text together: few clues, which each example has.
void add_evidence(const MarkedText& marked, const std::vector<learning::Lesson*>& lessons)
{
    const auto& [text, data, writer] = marked;
    const NameReader reader(text);
    const Matches found = find_by_rules(reader);
    const Evidence evidence(reader, found);
    const auto add = [&](Question question, bool is_right, const auto& fill) {
        for (learning::Lesson* const lesson : lessons)
            lesson->begin_example(static_cast<char>(question), is_right);
        fill([&](const Clue& clue, float share) {
            for (learning::Lesson* const lesson : lessons)
                lesson->add(clue, share);
        });
    };
    const auto ask = [&](const std::vector<Asked>& questions) {
        const std::vector<double> odds = judge(evidence.all_clues(), questions);
        for (std::size_t asked = 0; asked < questions.size(); ++asked)
            if (const auto is_right = answer(questions[asked], data))
                add(questions[asked].question, *is_right,
                    [&](const auto& take) { evidence.of(questions[asked], odds[asked], take); });
    };
    ask(asked_finds(found));
    ask(asked_numbers(text, found));
    if (evidence.may_tell_of_patient())
        ask(asked_rows(text));
    const auto& people = evidence.everybody();
    for (std::size_t person = 0; person < people.size(); ++person)
        if (const auto is_right = answer(people[person], data))
            add(Question::PERSON, *is_right, [&](const auto& take) { evidence.of(person, take); });
}

}

std::vector<MarkedText> mentions_made_of(const std::vector<MarkedText>& texts)
{
    std::vector<MarkedText> mentions;
    for (std::size_t part = 0; part < PARTS; ++part) {
        std::vector<const MarkedText*> told;
        for (const MarkedText& text : texts)
            if (part_of(text) == part && is_brief(text))
                told.push_back(&text);
        std::size_t next = 0;
        for (const MarkedText& text : texts)
            if (part_of(text) == part && text.data.empty() && !told.empty() && is_long(text.text)) {
                mentions.push_back(put_into(*told[next * 7 % told.size()], text, next % 2 == 0));
                ++next;
            }
    }
    return mentions;
}

std::vector<std::string> learn_by_parts(const std::vector<MarkedText>& texts)
{
    std::vector<std::future<std::string>> clues;
    for (std::size_t part = 0; part <= PARTS; ++part)
        clues.push_back(std::async(std::launch::async, [&texts, part] {
            std::vector<MarkedText> others;
            std::ranges::copy_if(texts, std::back_inserter(others),
                                 [&](const MarkedText& text) { return part_of(text) != part; });
            return lesson_of(others).learn();
        }));
    std::vector<std::string> learned;
    for (auto& part : clues)
        learned.push_back(part.get());
    const std::vector<MarkedText> all = with_mentions(texts);
    std::vector<learning::Lesson> lessons(
        PARTS + 1, learning::Lesson({.least = 0.01f, .rounds = 20, .shrink = 0, .hidden_of_ten = 0}));
    for (std::size_t part = 0; part < PARTS; ++part) {
        replace_clues(learned[part]);
        std::vector<learning::Lesson*> taught;
        for (std::size_t lesson = 0; lesson < lessons.size(); ++lesson)
            if (lesson != part)
                taught.push_back(&lessons[lesson]);
        for (const MarkedText& text : all)
            if (part_of(text) == part)
                add_evidence(text, taught);
    }
    for (std::size_t lesson = 0; lesson < lessons.size(); ++lesson)
        learned[lesson] += lessons[lesson].learn();
    return learned;
}

learning::Lesson lesson_of(const std::vector<MarkedText>& texts)
{
    // The file is part of the program, and of each of its versions.
    constexpr float LEAST = 0.09f;
    // More would only learn by heart what these texts say.
    constexpr int ROUNDS = 5;
    constexpr int FEWEST = 5;
    learning::Lesson lesson({.least = LEAST, .fewest = FEWEST, .rounds = ROUNDS});
    const std::vector<MarkedText> all = with_mentions(texts);
    for (std::size_t number = 0; number < all.size(); ++number) {
        const auto& [text, data, writer] = all[number];
        const bool is_made = number >= texts.size();
        const NameReader reader(text);
        const Matches found = find_by_rules(reader);
        const Clues clues(text, found);
        const auto ask = [&](const Asked& asked) {
            if (const auto is_right = answer(asked, data)) {
                lesson.begin_example(static_cast<char>(asked.question), *is_right, is_made);
                clues.of(asked, [&](const Clue& clue) { lesson.add(clue); });
            }
        };
        const std::vector<Person> people = people_in(reader, found);
        std::ranges::for_each(asked_parts(text), ask);
        for (const Person& person : people)
            if (const auto is_right = answer(person, data)) {
                lesson.begin_example(static_cast<char>(Question::PERSON), *is_right, is_made);
                clues.of(person, reader.words,
                         [&](const Clue& clue, float share) { lesson.add(clue, share); });
            }
        // A text that was put together from two others only teaches to find a person in a long text: all else
        // has been learned from those two.
        if (is_made)
            continue;
        for (const auto& questions : {asked_numbers(text, found), asked_finds(found)})
            std::ranges::for_each(questions, ask);
        // Nobody asks these of a text that tells of no patient.
        if (!data.empty())
            for (const auto& questions : {asked_rows(text), asked_words(text)})
                std::ranges::for_each(questions, ask);
        const Sentences sentences(text);
        std::set<std::size_t> with_names;
        for (const Person& person : people)
            for (const Span& name : person.names)
                with_names.insert(sentences.at(name.start));
        for (const std::size_t sentence : with_names)
            ask(sentences.asked(sentence));
    }
    return lesson;
}

}
