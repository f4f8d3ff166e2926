#include "core/text.h"
#include "privacy/detector/name_context.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/words.h"

#include <algorithm>
#include <unordered_map>

namespace vellamor::privacy
{

namespace
{

using KnownParts = std::unordered_map<std::string, const DetectorMatch*>;

bool follows(const NameWord& word)
{
    return word.link == NameWord::Link::BLANK || word.link == NameWord::Link::PARTICLE;
}

// Each with the name that it is from, the most severe one if there are several.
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
            const DetectorMatch*& whole = parts[plain_latin(word->span.of(reader.text))];
            if (!whole || whole->severity() < match.severity())
                whole = &match;
        }
    }
    return parts;
}

// "Dolores de cabeza" is no Dolores.
bool is_everyday_word(std::string_view text, const NameWord& word)
{
    return word.known.is_everyday && after(text, word.span.end, 4).starts_with(" de ");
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

Matches find_names_again(const NameReader& reader, const Matches& kept)
{
    Matches again;
    const KnownParts parts = parts_of(reader, kept);
    if (parts.empty())
        return again;
    auto next = kept.begin();
    for (const NameWord& word : reader.words) {
        while (next != kept.end() && next->span.end <= word.span.start)
            ++next;
        const bool is_found = next != kept.end() && next->span.start < word.span.end;
        if (is_found || word.shape == NameWord::Shape::INITIAL || is_everyday_word(reader.text, word))
            continue;
        const auto part = parts.find(plain_latin(word.span.of(reader.text)));
        if (part == parts.end() || names_a_thing(reader.text, word.span))
            continue;
        const bool goes_on = !again.empty() && follows(word) && &word != reader.words.data() &&
                             (&word - 1)->span.end == again.back().span.end;
        if (goes_on)
            again.back().span.end = word.span.end;
        else
            again.push_back(
                {.rule = part->second->rule, .span = word.span, .is_doubted = part->second->is_doubted});
    }
    return again;
}

}
