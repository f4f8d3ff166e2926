#include "privacy/detector/learning.h"

#include "privacy/detector/judgement.h"
#include "privacy/detector/rules.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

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
    return (datum->kind == "nombre") == (asked.question == Question::NAME);
}

}

learning::Lesson lesson_of(const std::vector<MarkedText>& texts)
{
    learning::Lesson lesson;
    for (const auto& [text, data] : texts) {
        const NameReader reader(text);
        const Matches found = find_by_rules(reader);
        const Clues clues(text, found);
        for (const auto& questions :
             {asked_names(reader.words), asked_numbers(text), asked_finds(found), asked_passages(text)})
            for (const Asked& asked : questions)
                if (const auto is_right = answer(asked, data)) {
                    lesson.begin_example(static_cast<char>(asked.question), *is_right);
                    clues.of(asked, [&](const Clue& clue) { lesson.add(clue); });
                }
    }
    return lesson;
}

}
