#include "privacy/detector/people.h"

#include "core/text.h"
#include "privacy/detector/name_context.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/words.h"

#include <algorithm>
#include <unordered_map>

namespace vellamor::privacy
{

namespace
{

using Shape = NameWord::Shape;
using Link = NameWord::Link;

bool follows(const NameWord& word)
{
    return word.link == Link::BLANK || word.link == Link::PARTICLE;
}

// Whether a capital letter says nothing there.
bool begins_sentence(std::string_view text, std::size_t place)
{
    static const Pattern words_before(R"( [\p{L}\p{N},;()] [\h*_"]* $ )");
    return !words_before.occurs_in(before(text, place, 16));
}

template <class IsMeant>
std::vector<Span> places_of(const Matches& found, const IsMeant& is_meant)
{
    std::vector<Span> spans;
    for (const DetectorMatch& match : found)
        if (is_meant(match))
            spans.push_back(match.span);
    std::ranges::sort(spans);
    std::vector<Span> places;
    for (const Span& span : spans)
        if (places.empty() || places.back().end <= span.start)
            places.push_back(span);
        else
            places.back().end = std::max(places.back().end, span.end);
    return places;
}

// "SUS-CB-0097143", "512-B", "7713 KWD": the letters of a number are nobody's name.
bool is_part_of_number(std::string_view text, const NameWord& word)
{
    constexpr std::size_t LONGEST_PART = 4;
    const auto& [start, end] = word.span;
    const bool is_short =
        word.shape == Shape::CAPITALS && word.span.size() <= LONGEST_PART && !word.known.is_name();
    const auto joins = [&](char byte) { return byte == '-' || (is_short && byte == ' '); };
    return (joins(byte_before(text, start)) && start > 1 && text::is_digit(text[start - 2])) ||
           (joins(byte_at(text, end)) && text::is_digit(byte_at(text, end + 1)));
}

// What is written like a name and belongs to nothing that a rule has found.
std::vector<Span> other_names(const NameReader& reader, const std::vector<Span>& taken)
{
    constexpr std::size_t MOST_WORDS = 6;
    constexpr std::size_t FEWEST_LETTERS = 3;
    const auto& words = reader.words;
    std::vector<Span> names;
    auto next = taken.begin();
    const auto is_free = [&](const Span& span) {
        while (next != taken.end() && next->end <= span.start)
            ++next;
        return next == taken.end() || span.end <= next->start;
    };
    for (std::size_t first = 0, end = 0; first < words.size(); first = end) {
        end = first + 1;
        const auto may_be_name = [&](std::size_t word) {
            return !words[word].known.is_no_name && !is_part_of_number(reader.text, words[word]) &&
                   is_free(words[word].span);
        };
        // "J. P. V.", "A. Zuleta"
        const auto is_initial = [&] {
            return words[first].shape == Shape::INITIAL && byte_at(reader.text, words[first].span.end) == '.';
        };
        if (!may_be_name(first) || (words[first].shape == Shape::INITIAL && !is_initial()))
            continue;
        while (end < words.size() && end - first < MOST_WORDS && follows(words[end]) && may_be_name(end))
            ++end;
        const auto is_mere_word = [&] {
            const auto& [span, shape, link, known] = words[first];
            return !known.is_given_name && !known.is_sure_name() &&
                   (span.size() < FEWEST_LETTERS ||
                    ((known.is_ordinary || is_inflected(plain_latin(span.of(reader.text)))) &&
                     (shape == Shape::CAPITALS || begins_sentence(reader.text, span.start))));
        };
        // "Soy Marta"
        while (first < end && !is_initial() && is_mere_word())
            ++first;
        if (first == end || (is_initial() && end - first == 1))
            continue;
        const Span name{words[first].span.start, words[end - 1].span.end};
        // "vecina de Getafe"
        const bool is_place =
            end - first == 1 && !words[first].known.is_given_name && is_home(reader.text, name);
        if (!is_place && !names_a_thing(reader.text, name))
            names.push_back(name);
    }
    return names;
}

// Puts together what names the same person.
class Grouping
{
public:
    explicit Grouping(const NameReader& reader) : reader(reader) {}

    // Whole names first: only they tell apart who shares a surname.
    std::vector<Person> group(const std::vector<Span>& names)
    {
        std::vector<std::vector<std::string>> parts;
        parts.reserve(names.size());
        for (const Span& name : names)
            parts.push_back(parts_of(name));
        for (const bool is_whole : {true, false})
            for (std::size_t name = 0; name < names.size(); ++name)
                if ((parts[name].size() > 1) == is_whole)
                    add(names[name], parts[name]);
        for (Person& person : people)
            std::ranges::sort(person.names);
        return std::move(people);
    }

private:
    std::vector<std::string> parts_of(const Span& name) const
    {
        std::vector<std::string> parts;
        auto word = std::ranges::lower_bound(reader.words, name.start, {},
                                             [](const NameWord& word) { return word.span.start; });
        for (; word != reader.words.end() && word->span.start < name.end; ++word)
            if (word->shape != Shape::INITIAL && !word->known.is_no_name)
                parts.push_back(plain_latin(word->span.of(reader.text)));
        if (parts.empty())
            parts.push_back(plain_latin(name.of(reader.text)));
        return parts;
    }

    void add(const Span& name, const std::vector<std::string>& parts)
    {
        const std::size_t person = person_called(name, parts);
        people[person].names.push_back(name);
        for (const std::string& part : parts) {
            auto& known = called[part];
            if (std::ranges::find(known, person) == known.end())
                known.push_back(person);
        }
    }

    std::size_t person_called(const Span& name, const std::vector<std::string>& parts)
    {
        std::unordered_map<std::size_t, std::size_t> shared;
        for (const std::string& part : parts)
            if (const auto known = called.find(part); known != called.end())
                for (const std::size_t person : known->second)
                    ++shared[person];
        // Of several Carmens it is the one who was named last.
        const auto distance = [&](std::size_t person) {
            const std::size_t last = people[person].names.back().start;
            return last < name.start ? name.start - last : last - name.start + reader.text.size();
        };
        std::optional<std::size_t> nearest;
        for (const auto& [person, count] : shared)
            if ((count == parts.size() || count > 1) && (!nearest || distance(person) < distance(*nearest)))
                nearest = person;
        if (nearest)
            return *nearest;
        people.emplace_back();
        return people.size() - 1;
    }

    const NameReader& reader;
    std::vector<Person> people;
    std::unordered_map<std::string, std::vector<std::size_t>> called;
};

}

std::vector<Person> people_in(const NameReader& reader, const Matches& found)
{
    const auto is_name = [](const DetectorMatch& match) {
        return match.rule->category == PrivacyCategory::PERSON_NAME;
    };
    std::vector<Span> names = places_of(found, is_name);
    const std::vector<Span> taken = places_of(found, [&](const DetectorMatch& match) {
        return is_name(match) || match.rule == &rules::EMAIL || match.rule == &rules::ADDRESS_ES;
    });
    std::ranges::move(other_names(reader, taken), std::back_inserter(names));
    std::ranges::sort(names);
    return Grouping(reader).group(names);
}

}
