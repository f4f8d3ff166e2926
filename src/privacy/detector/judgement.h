#pragma once

#include "core/learning/clues.h"
#include "privacy/detector/name_words.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/surroundings.h"

#include <bit>

// What no single rule can tell is judged by all that stands around it together: the word itself, its
// neighbours, what else is said nearby. How much each of these clues counts was learned from marked texts and
// stands in words/clues.txt.
namespace vellamor::privacy
{

enum class Question : char {
    // Does this word name somebody who must not be recognised?
    NAME = 'n',
    // Does this number tell who somebody is?
    NUMBER = '#',
    // Is what a rule has found really about such a person?
    FIND = '!',
    // Does this passage tell of such a person?
    PASSAGE = 't',
    // This is somebody's name; must its bearer not be recognised?
    PERSON = 'p',
};

using learning::Clue;
using learning::ClueKind;
using learning::ClueWord;

struct Asked {
    Question question{};
    Span span;
    // How it is written, and the same of the name words that it joins; of a find its rule.
    ClueWord form;
    ClueWord form_before;
    ClueWord form_after;
    // Where the sentence begins that a passage is around.
    std::size_t sentence = 0;
};

std::vector<Asked> asked_names(const std::vector<NameWord>& words);
// What may tell who somebody is though no rule knows it: odd codes, rows of said digits, accounts, days,
// beds.
std::vector<Asked> asked_numbers(std::string_view text, const Matches& found);
std::vector<Asked> asked_finds(const Matches& found);
// For each sentence the passage around it, as long as the texts that were learned from. In a wider one the
// prose of a long text would outvote the patient whom it mentions.
std::vector<Asked> asked_passages(std::string_view text);
Asked asked_person(const std::vector<NameWord>& words, const Span& name);

class Clues
{
public:
    Clues(std::string_view text, const Matches& found);

    // Calls take(clue) for each that there is.
    template <class Take>
    void of(const Asked& asked, const Take& take) const;

private:
    template <class Take>
    void of_passage(const Span& passage, const Take& take) const;
    template <class Take>
    void of_person(const Asked& person, const Take& take) const;

    struct Token {
        std::size_t start = 0;
        ClueWord word;
    };

    std::size_t token_at(std::size_t place) const;

    // What a word is about: "médica" a role, "hija" a relative. Of any other whether it begins with a
    // capital.
    const ClueWord& kind(std::size_t token) const;

    const ClueWord& word(std::size_t token) const
    {
        return token < tokens.size() ? tokens[token].word : EDGE;
    }

    // How many words before and after are looked at in any order, and within how many bytes other data count.
    static constexpr std::size_t NEAR = 12;
    static constexpr std::size_t FAR = 800;
    static const ClueWord NOTHING;
    static const ClueWord EDGE;

    const std::string_view text;
    std::vector<Token> tokens;
    // Of each token once it was asked for.
    mutable std::vector<const ClueWord*> kinds;
    // What the rules have found, in the order of the text: all, and other data than names.
    std::vector<std::pair<std::size_t, ClueWord>> finds;
    std::vector<std::pair<std::size_t, ClueWord>> others;
};

// All that is said in it, each thing once.
template <class Take>
void Clues::of_passage(const Span& passage, const Take& take) const
{
    const std::size_t end = token_at(passage.end);
    // A table with free places, of which a passage fills at most half.
    std::vector<std::uint64_t> known(
        std::bit_ceil(12 * (end - token_at(passage.start)) + 2 * finds.size() + 2));
    const auto take_once = [&](ClueKind kind, const ClueWord& first, const ClueWord& second) {
        const std::uint64_t hash = kind.hash + first.hash * 31 + second.hash * 17;
        std::size_t place = hash & (known.size() - 1);
        while (known[place] != 0 && known[place] != hash)
            place = (place + 1) & (known.size() - 1);
        if (known[place] == 0)
            take(Clue{kind, first, second});
        known[place] = hash;
    };
    take(Clue{"any", NOTHING, NOTHING});
    for (std::size_t token = token_at(passage.start); token < end; ++token) {
        const std::string& text = word(token).text;
        take_once("says", word(token), NOTHING);
        if (text.size() > 5)
            take_once("begins", ClueWord(std::string(after(text, 0, 5))), NOTHING);
        if (token + 1 < end)
            take_once("pair", word(token), word(token + 1));
        take_once("about", kind(token), NOTHING);
        if (token + 1 < end)
            take_once("kinds", kind(token), kind(token + 1));
    }
    auto find = std::ranges::lower_bound(finds, passage.start, {}, &std::pair<std::size_t, ClueWord>::first);
    for (; find != finds.end() && find->first < passage.end; ++find)
        take_once("with", find->second, NOTHING);
}

// Who somebody is tell the words beside the name, and more so what these are about: "la archivera Ana Gil",
// "Ana Gil, su hija".
template <class Take>
void Clues::of_person(const Asked& person, const Take& take) const
{
    const std::size_t here = token_at(person.span.start);
    const std::size_t next = token_at(person.span.end);
    take(Clue{"any", NOTHING, NOTHING});
    take(Clue{"form", person.form, NOTHING});
    take(Clue{"-1", word(here - 1), NOTHING});
    take(Clue{"-2", word(here - 2), NOTHING});
    take(Clue{"-3", word(here - 3), NOTHING});
    take(Clue{"+1", word(next), NOTHING});
    take(Clue{"+2", word(next + 1), NOTHING});
    take(Clue{"+3", word(next + 2), NOTHING});
    take(Clue{"-2-1", word(here - 2), word(here - 1)});
    take(Clue{"+1+2", word(next), word(next + 1)});
    take(Clue{"-1+1", word(here - 1), word(next)});
    take(Clue{"-1form", word(here - 1), person.form});
    take(Clue{"form+1", person.form, word(next)});
    take(Clue{"kind-1", kind(here - 1), NOTHING});
    take(Clue{"kind-2-1", kind(here - 2), kind(here - 1)});
    take(Clue{"kind-3-2", kind(here - 3), kind(here - 2)});
    take(Clue{"kind+1+2", kind(next), kind(next + 1)});
    take(Clue{"kind+2+3", kind(next + 1), kind(next + 2)});
    take(Clue{"kind-1+1", kind(here - 1), kind(next)});

    // Each thing once.
    std::vector<std::uint64_t> known;
    const auto take_once = [&](ClueKind clue, const ClueWord& word) {
        const std::uint64_t hash = clue.hash + word.hash;
        if (std::ranges::find(known, hash) != known.end())
            return;
        known.push_back(hash);
        take(Clue{clue, word, NOTHING});
    };
    constexpr std::size_t BESIDE = 5;
    constexpr std::size_t AROUND = 24;
    for (std::size_t by = 1; by <= BESIDE; ++by) {
        take_once("before", kind(here - by));
        take_once("after", kind(next + by - 1));
    }
    const auto take_around = [&](ClueKind side, std::size_t token) {
        take_once(side, word(token));
        take_once("about", kind(token));
        if (word(token).text.size() > 5)
            take_once("begins", ClueWord(std::string(privacy::after(word(token).text, 0, 5))));
    };
    for (std::size_t token = here - std::min(here, AROUND); token < here; ++token)
        take_around("near-", token);
    for (std::size_t token = next; token < std::min(next + AROUND, tokens.size()); ++token)
        take_around("near+", token);

    constexpr std::size_t BYTES = 300;
    const std::size_t first = person.span.start - std::min(person.span.start, BYTES);
    auto find = std::ranges::lower_bound(finds, first, {}, &std::pair<std::size_t, ClueWord>::first);
    for (; find != finds.end() && find->first < person.span.end + BYTES; ++find)
        if (person.span.contains({find->first, find->first + 1}))
            take_once("rule", find->second);
    auto other = std::ranges::lower_bound(others, first, {}, &std::pair<std::size_t, ClueWord>::first);
    for (; other != others.end() && other->first < person.span.end + BYTES; ++other)
        take_once("with", other->second);
}

template <class Take>
void Clues::of(const Asked& asked, const Take& take) const
{
    if (asked.question == Question::PASSAGE) {
        of_passage(asked.span, take);
        return;
    }
    if (asked.question == Question::PERSON) {
        of_person(asked, take);
        return;
    }
    const std::size_t here = token_at(asked.span.start);
    const std::size_t next = token_at(asked.span.end);
    // Before the first token the place wraps around, which is no token either.
    const auto before = [&](std::size_t by) -> const ClueWord& { return word(here - by); };
    const auto after = [&](std::size_t by) -> const ClueWord& { return word(next + by - 1); };

    take(Clue{"any", NOTHING, NOTHING});
    take(Clue{"form", asked.form, NOTHING});
    take(Clue{"joined", asked.form_before, asked.form});
    take(Clue{"joins", asked.form, asked.form_after});
    take(Clue{"-1", before(1), NOTHING});
    take(Clue{"-2", before(2), NOTHING});
    take(Clue{"-3", before(3), NOTHING});
    take(Clue{"+1", after(1), NOTHING});
    take(Clue{"+2", after(2), NOTHING});
    take(Clue{"+3", after(3), NOTHING});
    take(Clue{"-2-1", before(2), before(1)});
    take(Clue{"+1+2", after(1), after(2)});
    take(Clue{"-1+1", before(1), after(1)});
    take(Clue{"-1form", before(1), asked.form});
    take(Clue{"form+1", asked.form, after(1)});
    if (asked.question == Question::FIND)
        take(Clue{"word", word(here), asked.form});
    if (asked.question == Question::NAME) {
        const std::string& name = word(here).text;
        take(Clue{"word", word(here), NOTHING});
        if (name.size() > 3)
            take(Clue{"ending", ClueWord(name.substr(name.size() - 3)), NOTHING});
    }

    std::array<std::uint64_t, 2 * NEAR> known{};
    std::size_t count = 0;
    const auto take_once = [&](ClueKind kind, const ClueWord& word) {
        if (count == known.size() ||
            std::find(known.begin(), known.begin() + count, word.hash) != known.begin() + count)
            return;
        known[count++] = word.hash;
        take(Clue{kind, word, NOTHING});
    };
    for (std::size_t token = here - std::min(here, NEAR); token < here; ++token)
        take_once("near", word(token));
    for (std::size_t token = next; token < std::min(next + NEAR, tokens.size()); ++token)
        take_once("near", word(token));

    count = 0;
    const std::size_t first = asked.span.start - std::min(asked.span.start, FAR);
    for (auto other = std::ranges::lower_bound(others, first, {}, &std::pair<std::size_t, ClueWord>::first);
         other != others.end() && other->first < asked.span.end + FAR && count < 8; ++other)
        if (!asked.span.contains({other->first, other->first + 1}))
            take_once("with", other->second);
}

// As they stand in words/clues.txt.
std::string_view learned_clues();

// Takes other clues than those of words/clues.txt, to measure what is found in texts that weren't learned
// from.
void replace_clues(std::string_view lines);

// The logarithm of the odds that the answer is yes.
std::vector<double> judge(const Clues& clues, const std::vector<Asked>& asked);

}
