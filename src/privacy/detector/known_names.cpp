#include "core/text.h"
#include "privacy/detector/name_context.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/words.h"

#include <algorithm>
#include <map>
#include <unordered_map>

namespace vellamor::privacy
{

namespace
{

// Each part of a name with the whole that it is from.
class KnownParts
{
public:
    void add(const std::string& part, const KnownWord& known, const DetectorMatch& match)
    {
        take(wholes[part], match);
        if (known.is_given_name && part.size() > SHORTEST)
            take(beginnings[part.substr(0, SHORTEST)][part], match);
    }

    // As it stands, or as people say it who know her: "Puri" of Purificación, "Baldo" of Baldomero.
    const DetectorMatch* find(const std::string& word, const NameWord& here) const
    {
        if (const auto whole = wholes.find(word); whole != wholes.end())
            return whole->second;
        if (here.shape == NameWord::Shape::SMALL || word.size() < SHORTEST || here.known.is_no_name ||
            (here.known.is_ordinary && !here.known.is_given_name))
            return nullptr;
        const auto names = beginnings.find(word.substr(0, SHORTEST));
        if (names == beginnings.end())
            return nullptr;
        const auto name = names->second.lower_bound(word);
        return name != names->second.end() && name->first.starts_with(word) ? name->second : nullptr;
    }

    bool empty() const { return wholes.empty(); }

private:
    static constexpr std::size_t SHORTEST = 4;

    // The most severe one if there are several.
    static void take(const DetectorMatch*& whole, const DetectorMatch& match)
    {
        if (!whole || whole->severity() < match.severity())
            whole = &match;
    }

    std::unordered_map<std::string, const DetectorMatch*> wholes;
    std::unordered_map<std::string, std::map<std::string, const DetectorMatch*>> beginnings;
};

bool follows(const NameWord& word)
{
    return word.link == NameWord::Link::BLANK || word.link == NameWord::Link::PARTICLE;
}

KnownParts parts_of(const NameReader& reader, const Matches& kept)
{
    KnownParts parts;
    auto word = reader.words.begin();
    for (const DetectorMatch& match : kept) {
        if (match.rule->category != PrivacyCategory::PERSON_NAME || match.rule == &rules::NAME_PUBLIC)
            continue;
        while (word != reader.words.end() && word->span.start < match.span.start)
            ++word;
        for (; word != reader.words.end() && word->span.end <= match.span.end; ++word) {
            if (word->shape == NameWord::Shape::INITIAL || word->known.is_no_name)
                continue;
            parts.add(plain_latin(word->span.of(reader.text)), word->known, match);
        }
    }
    return parts;
}

// "Dolores de cabeza" is no Dolores.
bool is_everyday_word(std::string_view text, const NameWord& word)
{
    return word.known.is_everyday && after(text, word.span.end, 4).starts_with(" de ");
}

// The first that overlaps the span, of matches in the order of the text.
template <class AnyMatches>
auto first_within(AnyMatches& kept, const Span& span)
{
    const auto match = std::ranges::upper_bound(kept, span.start, {},
                                                [](const DetectorMatch& other) { return other.span.end; });
    return match != kept.end() && match->span.overlaps(span) ? match : kept.end();
}

// In the words of a speaker, not each place of a name is a name word: "dositeo", whom no list knows, or
// "noa".
Matches find_small_again(const NameReader& reader, const Matches& kept)
{
    constexpr std::size_t MOST = 8;
    constexpr std::size_t SHORTEST = 3;
    const std::string_view text = reader.text;
    const auto is_name_word = [&](std::size_t start) {
        return std::ranges::binary_search(reader.words, start, {},
                                          [](const NameWord& word) { return word.span.start; });
    };
    const auto is_part_of_word = [](char byte) { return (byte & 0x80) != 0 || std::isalnum(byte) != 0; };
    std::map<std::string_view, const DetectorMatch*> names;
    for (const DetectorMatch& match : kept) {
        if (match.rule->category != PrivacyCategory::PERSON_NAME ||
            text::is_upper_case(text::first_character(match.span.of(text))) || names.size() >= MOST)
            continue;
        const auto words = text::split_white_space(match.span.of(text));
        for (const std::string_view word : words) {
            const KnownWord known = known_word(word);
            // "wilson arboleda" is "el arboleda" later on.
            const bool is_surname = known.is_surname && word.data() != words.front().data();
            if (word.size() >= SHORTEST && (!known.is_ordinary || is_surname) && !known.is_no_name)
                names.emplace(word, &match);
        }
    }
    Matches again;
    for (const auto& [name, match] : names)
        for (std::size_t at = text.find(name); at != std::string_view::npos; at = text.find(name, at + 1)) {
            const Span span{at, at + name.size()};
            const bool is_whole =
                !is_part_of_word(byte_before(text, at)) && !is_part_of_word(byte_at(text, span.end));
            if (is_whole && first_within(kept, span) == kept.end() && !is_name_word(at))
                again.push_back({.rule = match->rule, .span = span, .is_doubted = match->is_doubted});
        }
    return again;
}

// A patient who signs as the president of something is still that patient.
void recognise(const NameReader& reader, const KnownParts& parts, Matches& kept)
{
    const auto start_of = [](const NameWord& word) { return word.span.start; };
    for (DetectorMatch& match : kept) {
        if (match.rule != &rules::NAME_PUBLIC)
            continue;
        const DetectorMatch* whole = nullptr;
        auto word = std::ranges::lower_bound(reader.words, match.span.start, {}, start_of);
        for (; word != reader.words.end() && word->span.end <= match.span.end; ++word) {
            whole = parts.find(plain_latin(word->span.of(reader.text)), *word);
            if (!whole)
                break;
        }
        if (whole) {
            match.rule = whole->rule;
            match.is_doubted = whole->is_doubted;
        }
    }
}

}

// "Dra. Ana López" or "Dra. López", but not "Sra. López": a patient may share the surname. A name of one
// word, as "Lucía", is the author's where nothing else stands in its line.
void drop_own_names(std::string_view text, const std::vector<std::string>& own_names, Matches& matches)
{
    const auto is_line = [&](const Span& span) {
        return (span.start == 0 || text[span.start - 1] == '\n') &&
               (span.end == text.size() || text[span.end] == '\n');
    };
    for (const std::string& own_name : own_names) {
        const WordList own_words(plain_latin(own_name));
        const bool is_one_word = text::words(own_name).size() == 1;
        std::erase_if(matches, [&](const DetectorMatch& match) {
            if (match.rule->category != PrivacyCategory::PERSON_NAME ||
                match.rule == &rules::NAME_PATIENT_CONTEXT)
                return false;
            const auto words = text::split_white_space(match.span.of(text));
            return (words.size() > 1 || match.rule == &rules::NAME_TITLE_PROFESSIONAL ||
                    (is_one_word && is_line(match.span))) &&
                   std::ranges::all_of(words,
                                       [&](std::string_view word) { return own_words.contains(word); });
        });
    }
}

namespace
{

// Where most lines of a list begin with somebody, so do the others: "4. Mar Iglesias Prado."
void find_listed(const NameReader& reader, Matches& kept)
{
    constexpr std::size_t FEWEST = 3;
    const std::string_view text = reader.text;
    std::vector<std::size_t> others;
    std::vector<std::size_t> people;
    const auto start_of_name = [](const DetectorMatch& match) { return match.span.start; };
    const auto start_of_word = [](const NameWord& word) { return word.span.start; };
    for (std::size_t line = 0; line < text.size();) {
        std::size_t at = line;
        while (text::is_digit(byte_at(text, at)))
            ++at;
        const char mark = byte_at(text, at);
        const bool is_item = at > line ? mark == '.' || mark == ')' : mark == '-' || mark == '*';
        if (is_item && byte_at(text, at + 1) == ' ') {
            const auto match = std::ranges::lower_bound(kept, at + 2, {}, start_of_name);
            const bool is_person = match != kept.end() && match->span.start == at + 2 &&
                                   match->rule->category == PrivacyCategory::PERSON_NAME;
            (is_person ? people : others).push_back(at + 2);
        }
        line = std::min(text.find('\n', line), text.size()) + 1;
    }
    if (people.size() < FEWEST || people.size() < others.size())
        return;
    Matches found;
    for (const std::size_t start : others) {
        auto word = std::ranges::lower_bound(reader.words, start, {}, start_of_word);
        Span name{start, start};
        std::size_t count = 0;
        for (; word != reader.words.end() && word->shape == NameWord::Shape::CAPITALISED &&
               !word->known.is_no_name && (count == 0 ? word->span.start == start : follows(*word));
             ++word, ++count)
            name.end = word->span.end;
        if (count < 2)
            continue;
        const auto part = first_within(kept, name);
        if (part == kept.end())
            found.push_back({.rule = &rules::NAME_JUDGED, .span = name});
        else if (part->rule->category == PrivacyCategory::PERSON_NAME)
            part->span.start = std::min(part->span.start, start);
    }
    std::ranges::move(found, std::back_inserter(kept));
    std::ranges::sort(kept, {}, start_of_name);
}

}

Matches find_names_again(const NameReader& reader, Matches& kept)
{
    find_listed(reader, kept);
    const KnownParts parts = parts_of(reader, kept);
    if (parts.empty())
        return find_small_again(reader, kept);
    recognise(reader, parts, kept);
    Matches again;
    auto next = kept.begin();
    for (const NameWord& word : reader.words) {
        while (next != kept.end() && next->span.end <= word.span.start)
            ++next;
        const bool is_found = next != kept.end() && next->span.start < word.span.end;
        if (is_found || word.shape == NameWord::Shape::INITIAL || is_everyday_word(reader.text, word))
            continue;
        const DetectorMatch* const whole = parts.find(plain_latin(word.span.of(reader.text)), word);
        if (!whole || names_a_thing(reader.text, word.span))
            continue;
        const bool goes_on = !again.empty() && follows(word) && &word != reader.words.data() &&
                             (&word - 1)->span.end == again.back().span.end;
        if (goes_on)
            again.back().span.end = word.span.end;
        else
            again.push_back({.rule = whole->rule, .span = word.span, .is_doubted = whole->is_doubted});
    }
    std::ranges::move(find_small_again(reader, kept), std::back_inserter(again));
    return again;
}

}
