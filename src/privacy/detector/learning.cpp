#include "privacy/detector/learning.h"

#include "privacy/detector/judgement.h"
#include "privacy/detector/name_context.h"
#include "privacy/detector/rules.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// Whether it is what was asked for; none where both answers are right.
std::optional<bool> answer(const Asked& asked, const std::vector<MarkedDatum>& data)
{
    if (asked.question == Question::PASSAGE) {
        const auto has = [&](bool is_sure) {
            return std::ranges::any_of(data, [&](const MarkedDatum& datum) {
                return datum.span.overlaps(asked.span) && (datum.kind != "?") == is_sure;
            });
        };
        return has(true) ? std::optional(true) : has(false) ? std::nullopt : std::optional(false);
    }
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

}

learning::Lesson lesson_of(const std::vector<MarkedText>& texts)
{
    // The file is part of the program, and of each of its versions.
    constexpr float LEAST = 0.035f;
    learning::Lesson lesson(LEAST);
    for (const auto& [text, data] : texts) {
        const NameReader reader(text);
        const Matches found = find_by_rules(reader);
        const Clues clues(text, found);
        for (const auto& questions : {asked_names(reader.words), asked_numbers(text, found),
                                      asked_finds(found), asked_passages(text), asked_people(reader, data)})
            for (const Asked& asked : questions)
                if (const auto is_right = answer(asked, data)) {
                    lesson.begin_example(static_cast<char>(asked.question), *is_right);
                    clues.of(asked, [&](const Clue& clue) { lesson.add(clue); });
                }
    }
    return lesson;
}

}
