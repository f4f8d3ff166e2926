#include "privacy/detector/name_reader.h"

#include "core/text.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/words.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

using Shape = NameWord::Shape;
using Link = NameWord::Link;

// "María del Carmen Rodríguez de la Fuente García" has five. The bound keeps hostile texts cheap.
constexpr std::size_t MOST_WORDS = 9;

// "Explicó García" is no name.
bool looks_like_verb(std::string_view word)
{
    static constexpr std::string_view endings[] = {"ó", "aba", "ron", "mos", "ndo", "mente", "ará", "irá"};
    return std::ranges::any_of(endings, [&](std::string_view ending) { return word.ends_with(ending); });
}

// What may bear the name of a person: "Hospital Universitario Ramón y Cajal".
bool is_thing(std::string_view word)
{
    static const WordList things(R"(
        hospital clinica centro universidad instituto fundacion colegio escuela residencia ambulatorio
        calle avenida plaza paseo parque premio estadio museo aeropuerto biblioteca teatro edificio
        sindrome enfermedad escala test ley san sant santa santo)");
    return things.contains(word);
}

}

bool NameReader::goes_on_with(std::size_t first, std::size_t next) const
{
    const NameWord& word = words[next];
    const KnownWord known = word.known;
    if (known.is_no_name || (word.shape == Shape::SMALL) != (words[first].shape == Shape::SMALL))
        return false;
    switch (word.link) {
    case Link::BLANK:
    case Link::PARTICLE:
        break;
    case Link::AND:
        // "Ramón y Cajal" is one, "Ana Ruiz y Pedro Gómez" are two.
        if (word.shape == Shape::INITIAL || (known.is_given_name && !known.is_surname))
            return false;
        break;
    case Link::LINE:
        // A line that was broken within the name.
        if (!known.is_surname || known.is_given_name || known.is_everyday || next - first > 2)
            return false;
        break;
    default:
        return false;
    }
    // "Juan P. García", but "García López M." is how authors are listed.
    if (word.shape == Shape::INITIAL && words[first].shape == Shape::CAPITALS)
        return next + 1 < words.size() && words[next + 1].known.is_given_name;
    if (word.shape == Shape::INITIAL)
        return byte_at(text, word.span.end) == '.' &&
               (words[first].known.is_given_name || words[first].shape == Shape::INITIAL);
    const bool in_capitals = word.shape == Shape::CAPITALS;
    const bool changes_case =
        words[first].shape != Shape::INITIAL && in_capitals != (words[first].shape == Shape::CAPITALS);
    return known.is_name() || !changes_case;
}

std::size_t NameReader::end_of_name(std::size_t first) const
{
    std::size_t end = first + 1;
    while (end < words.size() && end - first < MOST_WORDS && goes_on_with(first, end))
        ++end;
    return end;
}

// Forms put the given name behind the surnames: "GARCÍA LÓPEZ, MARÍA". Behind a label it need not be known.
std::size_t NameReader::end_with_given_names(std::size_t first, std::size_t end, bool is_labelled) const
{
    const auto is_given = [&](std::size_t word) {
        if (word >= words.size() || words[word].known.is_no_name)
            return false;
        if (words[word].shape == Shape::INITIAL && word + 1 < words.size())
            return words[word + 1].known.is_given_name;
        // "Benítez Ocaña, Ihintza": behind two surnames a rare name is one as well.
        const bool is_behind_surnames = end - first >= 2 && words[first].known.is_surname &&
                                        words[first].known.is_sure_name() && !words[word].known.is_ordinary &&
                                        words[word].shape != Shape::SMALL && words[word].span.size() > 2;
        return words[word].known.is_given_name || is_behind_surnames ||
               (is_labelled && words[word].shape == words[first].shape && words[word].span.size() > 3);
    };
    if (end >= words.size() || words[end].link != Link::COMMA || !is_given(end) ||
        words[first].known.is_given_name)
        return end;
    std::size_t last = end + 1;
    while (is_given(last) && (words[last].link == Link::BLANK || words[last].link == Link::PARTICLE) &&
           last - end < 4)
        ++last;
    // "García López, María Ruiz" are two. In capitals a label may follow: "GARCÍA LÓPEZ, MARÍA F.NAC".
    const bool has_surname = last < words.size() && words[last].link == Link::BLANK &&
                             goes_on_with(end, last) &&
                             (words[last].shape != Shape::CAPITALS || words[last].known.is_surname);
    return has_surname ? end : last;
}

Name NameReader::name_of(std::size_t first, std::size_t end) const
{
    Name name;
    name.span = {words[first].span.start, words[end - 1].span.end};
    name.begins_with_given_name = words[first].known.is_given_name;
    name.is_in_capitals = words[first].shape == Shape::CAPITALS;
    for (std::size_t word = first; word < end; ++word) {
        name.words += words[word].shape != Shape::INITIAL;
        name.has_known_word |= words[word].known.is_sure_name();
        name.is_of_ordinary_words &= words[word].known.is_ordinary && !words[word].known.is_name();
    }
    return name;
}

std::optional<Name> NameReader::name_at(std::size_t position) const
{
    const auto word =
        std::ranges::lower_bound(words, position, {}, [](const NameWord& word) { return word.span.start; });
    if (word == words.end() || word->span.start != position || word->known.is_no_name)
        return std::nullopt;
    const std::size_t first = word - words.begin();
    const std::size_t end = end_with_given_names(first, end_of_name(first), true);
    return name_of(first, end);
}

bool NameReader::begins_sentence(std::size_t word) const
{
    static const Pattern words_before(R"( [\p{L}\p{N},] [^\S\n]* $ )");
    return !words_before.occurs_in(before(text, words[word].span.start, 16));
}

// Where a name ends that nothing but its words tells; the beginning when there is none.
std::size_t NameReader::end_of_bare_name(std::size_t first) const
{
    const NameWord& word = words[first];
    if (word.known.is_no_name)
        return first;

    const std::size_t end = end_of_name(first);
    const auto is_surname = [](const NameWord& word) { return word.known.is_surname; };
    const auto is_sure = [](const NameWord& word) { return word.known.is_sure_name(); };
    const std::span<const NameWord> rest(words.begin() + first + 1, words.begin() + end);
    const std::size_t with_given_names = end_with_given_names(first, end, false);
    const bool are_sure = word.known.is_surname && (is_sure(word) || std::ranges::any_of(rest, is_sure));
    if (with_given_names > end &&
        (are_sure || (!rest.empty() && (word.shape == Shape::CAPITALS || begins_sentence(first)))))
        return with_given_names;
    if (rest.empty())
        return first;
    // Lists in capitals often have no comma: "VALLADARES RUIBAL JOSE".
    if (word.shape == Shape::CAPITALS && is_sure(word) && word.known.is_surname &&
        std::ranges::any_of(
            rest, [&](const NameWord& other) { return is_sure(other) && other.known.is_given_name; }))
        return end;
    if (word.shape == Shape::INITIAL)
        return byte_at(text, word.span.end) == '.' && !rest.front().known.is_given_name ? end : first;
    if (word.known.is_given_name) {
        // Abbreviations are written in capitals too, and there is Santiago de Compostela.
        const bool needs_surname = word.shape != Shape::CAPITALISED ||
                                   (word.known.is_everyday && rest.front().link == Link::PARTICLE);
        return !needs_surname || std::ranges::any_of(rest, is_surname) ? end : first;
    }
    const NameWord& next = rest.front();
    if (word.known.is_surname)
        return next.known.is_surname && (is_sure(word) || is_sure(next)) ? end : first;
    // "Xulián García López": two surnames make a name of whatever stands before them.
    const bool are_surnames = next.known.is_surname && rest.size() > 1 && rest[1].known.is_surname &&
                              (is_sure(next) || is_sure(rest[1]));
    const bool is_somebody = is_sure(next) && next.known.is_surname &&
                             !(looks_like_verb(word.span.of(text)) && begins_sentence(first));
    if (are_surnames || is_somebody)
        return end;
    const bool begins_run = word.link != Link::BLANK && word.link != Link::PARTICLE && word.link != Link::AND;
    return begins_run && word.shape == Shape::CAPITALISED ? end : first;
}

// Whether only what stands around the name can tell.
bool NameReader::is_guess(std::size_t first, std::size_t end) const
{
    if (words[first].shape == Shape::INITIAL)
        return true;
    const bool has_comma = std::any_of(words.begin() + first + 1, words.begin() + end,
                                       [](const NameWord& word) { return word.link == Link::COMMA; });
    if (words[first].shape == Shape::CAPITALS || has_comma)
        return false;
    if (words[first].shape == Shape::SMALL)
        return end - first < 3;
    const KnownWord next = words[first + 1].known;
    return !words[first].known.is_name() && !(next.is_surname && next.is_sure_name());
}

std::vector<Name> NameReader::lone_given_names() const
{
    const auto joins = [&](std::size_t word) {
        // "Me acuerdo de Hilario": what stands before the particle is no name.
        return word < words.size() &&
               (words[word].link == Link::BLANK ||
                (words[word].link == Link::PARTICLE && word > 0 && words[word - 1].known.is_name()));
    };
    std::vector<Name> names;
    for (std::size_t word = 0; word < words.size(); ++word) {
        const auto& [span, shape, link, known] = words[word];
        if (known.is_given_name && known.is_sure_name() && !known.is_no_name && shape == Shape::CAPITALISED &&
            !joins(word) && !joins(word + 1))
            names.push_back(name_of(word, word + 1));
    }
    return names;
}

std::vector<Name> NameReader::bare_names() const
{
    std::vector<Name> names;
    std::size_t first = 0;
    bool is_of_thing = false;
    while (first < words.size()) {
        const NameWord& word = words[first];
        const bool follows =
            word.link == Link::BLANK || word.link == Link::PARTICLE || word.link == Link::AND;
        is_of_thing = (is_of_thing && follows) || is_thing(word.span.of(text));
        const std::size_t end = is_of_thing ? first : end_of_bare_name(first);
        if (end == first) {
            ++first;
            continue;
        }
        names.push_back(name_of(first, end));
        names.back().is_guess = is_guess(first, end);
        // A name that is known may stand within a guess.
        first = names.back().is_guess ? first + 1 : end;
    }
    return names;
}

}
