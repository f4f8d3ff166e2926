#pragma once

#include "core/learning/clues.h"
#include "core/text.h"
#include "privacy/detector/name_context.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/people.h"
#include "privacy/detector/surroundings.h"

#include <array>
#include <bit>
#include <cmath>

// What no single rule can tell is judged by all that stands around it together: the word itself, its
// neighbours, what else is said nearby. How much each of these clues counts was learned from marked texts and
// stands in words/clues.txt.
namespace vellamor::privacy
{

enum class Question : char {
    // Does this tell who somebody is that must not be recognised? Asked of what a rule has found, and of all
    // that has the form of such a datum.
    DATUM = '#',
    // The same of whatever has a digit or is said in numbers, in a text that may tell of such a person.
    ROW = 'r',
    // Does this text tell of such a person?
    TEXT = 't',
    // The same of somebody's sentence: one is enough in a text that tells of other things.
    SENTENCE = 's',
    // Does this word tell where such a person lives?
    HOME = 'h',
    // This is somebody; must he not be recognised?
    PERSON = 'p',
};

using learning::Clue;
using learning::ClueKind;
using learning::ClueWord;

struct Asked {
    Question question{};
    Span span;
    // How it is written; of a find its rule.
    ClueWord form;
    // How many digits a number has.
    ClueWord size;
};

// What may tell who somebody is though no rule knows it: odd codes, rows of said digits, accounts, days,
// beds.
std::vector<Asked> asked_numbers(std::string_view text, const Matches& found);
std::vector<Asked> asked_rows(std::string_view text);
Asked asked_find(const DetectorMatch& found);
std::vector<Asked> asked_words(std::string_view text);
// The whole text; one that is longer than what people write at once is parted.
std::vector<Asked> asked_parts(std::string_view text);

// Where its sentences are, and which of them go together.
class Sentences
{
public:
    explicit Sentences(std::string_view text);

    // By its number, the one with this place in it.
    std::size_t at(std::size_t place) const;

    // With the neighbours in its line, if it is short.
    Asked asked(std::size_t number) const;

private:
    Span span(std::size_t number) const;
    bool ends_line(std::size_t number) const;

    const std::string_view text;
    std::vector<std::size_t> ends;
};

class Clues
{
public:
    Clues(std::string_view text, const Matches& found);

    // Calls take(clue) for each that there is.
    template <class Take>
    void of(const Asked& asked, const Take& take) const;

    // What stands around all places where somebody is named, taken together: take(clue, share).
    template <class Take>
    void of(const Person& person, const std::vector<NameWord>& words, const Take& take) const;

private:
    template <class Take>
    void of_text(const Span& part, const Take& take) const;
    template <class Take>
    void of_word(std::size_t here, const Take& take) const;
    template <class Take>
    void of_name(const Span& name, const ClueWord& form, const Take& take) const;
    template <class Take>
    void of_owner(std::size_t datum, const Take& take) const;

    struct Token {
        std::size_t start = 0;
        ClueWord word;
    };

    std::size_t token_at(std::size_t place) const;

    // What a word is about: "médica" a role, "hija" a relative. Of any other whether it begins with a
    // capital.
    const ClueWord& kind(std::size_t token) const;

    // What words of one stem share.
    const ClueWord& beginning(std::size_t token) const
    {
        if (token >= tokens.size())
            return EDGE;
        ClueWord& known = beginnings[token];
        if (known.text.empty())
            known = std::string(privacy::after(word(token).text, 0, 5));
        return known;
    }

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
    mutable std::vector<ClueWord> beginnings;
    // What the rules have found, in the order of the text: all, and other data than names.
    std::vector<std::pair<std::size_t, ClueWord>> finds;
    std::vector<std::pair<std::size_t, ClueWord>> others;
};

// All that is said in it, each thing once.
template <class Take>
void Clues::of_text(const Span& part, const Take& take) const
{
    const std::size_t end = token_at(part.end);
    // A table with free places, of which a text fills at most half.
    std::vector<std::uint64_t> known(std::bit_ceil(12 * (end - token_at(part.start)) + 2 * finds.size() + 2));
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
    for (std::size_t token = token_at(part.start); token < end; ++token) {
        const std::string& text = word(token).text;
        take_once("says", word(token), NOTHING);
        if (text.size() > 5)
            take_once("begins", beginning(token), NOTHING);
        if (token + 1 < end)
            take_once("pair", word(token), word(token + 1));
        take_once("about", kind(token), NOTHING);
        if (token + 1 < end)
            take_once("kinds", kind(token), kind(token + 1));
    }
    auto find = std::ranges::lower_bound(finds, part.start, {}, &std::pair<std::size_t, ClueWord>::first);
    for (; find != finds.end() && find->first < part.end; ++find)
        take_once("with", find->second, NOTHING);
}

// What a few words beside it say, what its sentence is about, and whether an address was found there: "calle
// del Pozo, 31, pero se entra por el corralón".
template <class Take>
void Clues::of_word(std::size_t here, const Take& take) const
{
    take(Clue{"any", NOTHING, NOTHING});
    take(Clue{"0", word(here), NOTHING});
    take(Clue{"-1", word(here - 1), NOTHING});
    take(Clue{"+1", word(here + 1), NOTHING});
    take(Clue{"begins", beginning(here), NOTHING});
    take(Clue{"-2", beginning(here - 2), NOTHING});
    take(Clue{"-3", beginning(here - 3), NOTHING});
    take(Clue{"+2", beginning(here + 2), NOTHING});
    take(Clue{"+3", beginning(here + 3), NOTHING});
    take(Clue{"kind-2-1", kind(here - 2), kind(here - 1)});
    take(Clue{"kind-1", kind(here - 1), kind(here)});
    take(Clue{"kind+1", kind(here), kind(here + 1)});
    take(Clue{"kind+1+2", kind(here + 1), kind(here + 2)});

    const auto ends_sentence = [&](std::size_t token) {
        return word(token).text == "." || word(token).text == "NL";
    };
    for (std::size_t by = 1; by <= std::min(here, NEAR) && !ends_sentence(here - by); ++by)
        take(Clue{{"before", 0.5f}, beginning(here - by), NOTHING});
    const std::size_t end = std::min(here + NEAR + 1, tokens.size());
    for (std::size_t token = here + 1; token < end && !ends_sentence(token); ++token)
        take(Clue{{"after", 0.5f}, beginning(token), NOTHING});

    constexpr std::size_t BESIDE = 50;
    const std::size_t place = tokens[here].start;
    auto find = std::ranges::lower_bound(finds, place - std::min(place, BESIDE), {},
                                         &std::pair<std::size_t, ClueWord>::first);
    for (; find != finds.end() && find->first < place + BESIDE; ++find)
        take(Clue{find->first <= place ? ClueKind("with-") : ClueKind("with+"), find->second, NOTHING});
}

// Who somebody is tell the words beside the name, and more so what these are about: "la archivera Ana Gil",
// "Ana Gil, su hija".
template <class Take>
void Clues::of_name(const Span& name, const ClueWord& form, const Take& take) const
{
    const std::size_t here = token_at(name.start);
    const std::size_t next = token_at(name.end);
    take(Clue{"any", NOTHING, NOTHING});
    take(Clue{"form", form, NOTHING});
    take(Clue{"-1", word(here - 1), NOTHING});
    take(Clue{"-2", word(here - 2), NOTHING});
    take(Clue{"-3", word(here - 3), NOTHING});
    take(Clue{"+1", word(next), NOTHING});
    take(Clue{"+2", word(next + 1), NOTHING});
    take(Clue{"+3", word(next + 2), NOTHING});
    take(Clue{"-2-1", word(here - 2), word(here - 1)});
    take(Clue{"+1+2", word(next), word(next + 1)});
    take(Clue{"-1+1", word(here - 1), word(next)});
    // "Ana Gil, de 72 años"
    take(Clue{"+1+3", word(next), word(next + 2)});
    take(Clue{"+2+3", word(next + 1), word(next + 2)});
    take(Clue{"-1form", word(here - 1), form});
    take(Clue{"form+1", form, word(next)});
    take(Clue{"kind-1", kind(here - 1), NOTHING});
    take(Clue{"kind-2-1", kind(here - 2), kind(here - 1)});
    take(Clue{"kind-3-2", kind(here - 3), kind(here - 2)});
    take(Clue{"kind+1+2", kind(next), kind(next + 1)});
    take(Clue{"kind+2+3", kind(next + 1), kind(next + 2)});
    take(Clue{"kind-1+1", kind(here - 1), kind(next)});

    // Each thing once, by a table with free places.
    std::array<std::uint64_t, 512> known{};
    const auto take_once = [&](ClueKind clue, const ClueWord& word) {
        const std::uint64_t hash = clue.hash + word.hash;
        for (std::size_t tried = 0; tried < known.size(); ++tried) {
            std::uint64_t& place = known[(hash + tried) % known.size()];
            if (place == hash)
                return;
            if (place == 0) {
                place = hash;
                take(Clue{clue, word, NOTHING});
                return;
            }
        }
    };
    constexpr std::size_t BESIDE = 5;
    constexpr std::size_t AROUND = 24;
    for (std::size_t by = 1; by <= BESIDE; ++by) {
        take_once("before", kind(here - by));
        take_once("after", kind(next + by - 1));
    }
    const auto take_around = [&](ClueKind side, std::size_t token) {
        // "de", "la" and marks stand everywhere.
        constexpr std::size_t SHORTEST = 3;
        if (word(token).text.size() < SHORTEST)
            return;
        take_once(side, word(token));
        if (&kind(token) != &word(token))
            take_once({"about", 0.5f}, kind(token));
        if (word(token).text.size() > 5)
            take_once({"begins", 0.5f}, beginning(token));
    };
    for (std::size_t token = here - std::min(here, AROUND); token < here; ++token)
        take_around({"near-", 0.5f}, token);
    for (std::size_t token = next; token < std::min(next + AROUND, tokens.size()); ++token)
        take_around({"near+", 0.5f}, token);

    // "… médica jubilada de …"
    constexpr std::size_t CLOSE = 10;
    for (std::size_t token = here - std::min(here, CLOSE); token + 1 < here; ++token)
        take(Clue{{"kinds-", 0.5f}, kind(token), kind(token + 1)});
    for (std::size_t token = next; token + 1 < std::min(next + CLOSE, tokens.size()); ++token)
        take(Clue{{"kinds+", 0.5f}, kind(token), kind(token + 1)});

    constexpr std::size_t BYTES = 300;
    const std::size_t first = name.start - std::min(name.start, BYTES);
    auto find = std::ranges::lower_bound(finds, first, {}, &std::pair<std::size_t, ClueWord>::first);
    for (; find != finds.end() && find->first < name.end + BYTES; ++find)
        if (name.contains({find->first, find->first + 1}))
            take_once("rule", find->second);
    auto other = std::ranges::lower_bound(others, first, {}, &std::pair<std::size_t, ClueWord>::first);
    for (; other != others.end() && other->first < name.end + BYTES; ++other)
        take_once("with", other->second);
}

// How many words a name has, whether a given name is among them, and whether it is in capitals.
ClueWord form_of_name(const std::vector<NameWord>& words, const Span& name);

template <class Take>
void Clues::of(const Person& person, const std::vector<NameWord>& words, const Take& take) const
{
    // Soon, if at all.
    constexpr std::size_t FIRST = 6;
    const std::span<const Span> first_names(person.names.data(), std::min(person.names.size(), FIRST));
    if (std::ranges::any_of(first_names, [&](const Span& name) { return is_told_as_patient(text, name); }))
        take(Clue{"told", NOTHING, NOTHING}, 1);

    // What is said again and again is no new proof each time.
    constexpr std::size_t MOST = 12;
    const std::span<const Span> judged_names(person.names.data(), std::min(person.names.size(), MOST));
    const float share = std::pow(static_cast<float>(judged_names.size()), -0.7f);
    for (const Span& name : judged_names)
        of_name(name, form_of_name(words, name), [&](const Clue& clue) { take(clue, share); });

    // Who writes is named first or last, whom a text is about again and again.
    const ClueWord size(text.size() < 600 ? "short" : text.size() < 1500 ? "middling" : "long");
    const auto place = [&](const Span& name) {
        return ClueWord(std::to_string(10 * name.start / std::max<std::size_t>(text.size(), 1)));
    };
    take(Clue{"times", ClueWord(std::to_string(std::bit_width(person.names.size()))), NOTHING}, 1);
    take(Clue{"size", size, NOTHING}, 1);
    take(Clue{"first", place(person.names.front()), size}, 1);
    take(Clue{"last", place(person.names.back()), size}, 1);
    constexpr std::size_t HEAD = 50;
    if (person.names.front().start < HEAD)
        take(Clue{"head", size, NOTHING}, 1);
    std::vector<std::uint64_t> known;
    for (const Span& name : person.names) {
        const ClueWord& called = word(token_at(name.start));
        if (std::ranges::find(known, called.hash) != known.end())
            continue;
        known.push_back(called.hash);
        take(Clue{"word", called, NOTHING}, 1);
        if (called.text.size() > 3)
            take(Clue{"ending", ClueWord(std::string(before(called.text, called.text.size(), 3))), NOTHING},
                 1);
    }
}

// Whose it is tells who was spoken of last in its sentence, or how that begins: "la doctora Gil atiende en
// el…", "Contacto: Lucía, 910…".
template <class Take>
void Clues::of_owner(std::size_t datum, const Take& take) const
{
    constexpr std::size_t MOST_WORDS = 30;
    constexpr std::size_t LONGEST_SHORT = 4;
    const auto ends_sentence = [&](std::size_t token) {
        const std::string& mark = word(token).text;
        return mark == "NL" ||
               ((mark == "." || mark == "!" || mark == "?") && word(token - 1).text.size() > LONGEST_SHORT);
    };
    const ClueWord* owner = &NOTHING;
    const ClueWord* name = &NOTHING;
    std::size_t first = datum;
    while (first > 0 && datum - first < MOST_WORDS && !ends_sentence(first - 1)) {
        --first;
        static constexpr std::string_view OWNERS[] = {"role", "kin", "person", "public", "work"};
        if (owner == &NOTHING && std::ranges::find(OWNERS, kind(first).text) != std::end(OWNERS)) {
            owner = &kind(first);
            take(Clue{"owner", word(first), NOTHING});
        }
        const auto find = std::ranges::lower_bound(finds, tokens[first].start, {},
                                                   &std::pair<std::size_t, ClueWord>::first);
        if (name == &NOTHING && find != finds.end() && find->first == tokens[first].start &&
            find->second.text.starts_with("NAME"))
            name = &find->second;
    }
    take(Clue{"of", *owner, NOTHING});
    take(Clue{"behind", *name, NOTHING});
    take(Clue{"sentence", word(first), NOTHING});
    take(Clue{"sentence", word(first), word(first + 1)});
}

template <class Take>
void Clues::of(const Asked& asked, const Take& take) const
{
    if (asked.question == Question::TEXT || asked.question == Question::SENTENCE) {
        of_text(asked.span, take);
        return;
    }
    if (asked.question == Question::HOME) {
        of_word(token_at(asked.span.start), take);
        return;
    }
    const std::size_t here = token_at(asked.span.start);
    const std::size_t next = token_at(asked.span.end);
    // Before the first token the place wraps around, which is no token either.
    const auto before = [&](std::size_t by) -> const ClueWord& { return word(here - by); };
    const auto after = [&](std::size_t by) -> const ClueWord& { return word(next + by - 1); };

    take(Clue{"any", NOTHING, NOTHING});
    take(Clue{"form", asked.form, NOTHING});
    take(Clue{"joined", asked.size, asked.form});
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
    take(Clue{"word", word(here), asked.form});
    take(Clue{"kind-1", kind(here - 1), NOTHING});
    take(Clue{"kind-2-1", kind(here - 2), kind(here - 1)});
    take(Clue{"kind-3-2", kind(here - 3), kind(here - 2)});
    take(Clue{"kind+1+2", kind(next), kind(next + 1)});
    of_owner(here, take);
    // A mobile phone is somebody's, and what begins with a nine rather an office's.
    const std::string_view written = asked.span.of(text);
    if (const auto digit = std::ranges::find_if(written, text::is_digit); digit != written.end())
        take(Clue{"digit", ClueWord(std::string(1, *digit)), asked.form});

    std::array<std::uint64_t, 2 * NEAR> known{};
    std::size_t count = 0;
    const auto take_once = [&](ClueKind kind, const ClueWord& word) {
        if (count == known.size() ||
            std::find(known.begin(), known.begin() + count, word.hash) != known.begin() + count)
            return;
        known[count++] = word.hash;
        take(Clue{kind, word, NOTHING});
    };
    const std::size_t first = here - std::min(here, NEAR);
    const std::size_t last = std::min(next + NEAR, tokens.size());
    const auto around = [&](const auto& take_near) {
        count = 0;
        for (std::size_t token = first; token < last; ++token)
            if (token < here || token >= next)
                take_near(token);
    };
    around([&](std::size_t token) { take_once("near", word(token)); });
    around([&](std::size_t token) { take_once({"about", 0.5f}, kind(token)); });

    // What is spoken of there, each thing once. Rows are many, and need less.
    const std::size_t wide = asked.question == Question::ROW ? NEAR : 100;
    std::vector<std::pair<std::uint64_t, std::size_t>> spoken;
    const std::size_t wide_end = std::min(next + wide, tokens.size());
    for (std::size_t token = here - std::min(here, wide); token < wide_end; ++token)
        if (token < here || token >= next)
            spoken.emplace_back(beginning(token).hash, token);
    std::ranges::sort(spoken);
    const auto again = std::ranges::unique(spoken, {}, &std::pair<std::uint64_t, std::size_t>::first);
    spoken.erase(again.begin(), again.end());
    for (const auto& [hash, token] : spoken)
        take(Clue{{"begins", 0.3f}, beginning(token), NOTHING});

    // "la puerta verde" tells a home, "el piso de arriba" rather not, "hola@" greets everybody.
    count = 0;
    for (std::size_t token = here; token < std::min(next, tokens.size()); ++token)
        take_once("in", word(token));

    const auto beside = [&](ClueKind side, std::size_t from, std::size_t to) {
        count = 0;
        for (auto find = std::ranges::lower_bound(finds, from, {}, &std::pair<std::size_t, ClueWord>::first);
             find != finds.end() && find->first < to; ++find)
            take_once(side, find->second);
    };
    constexpr std::size_t CLOSE = 60;
    beside("beside-", asked.span.start - std::min(asked.span.start, CLOSE), asked.span.start);
    beside("beside+", asked.span.end, asked.span.end + CLOSE);

    count = 0;
    const std::size_t far = asked.span.start - std::min(asked.span.start, FAR);
    for (auto other = std::ranges::lower_bound(others, far, {}, &std::pair<std::size_t, ClueWord>::first);
         other != others.end() && other->first < asked.span.end + FAR && count < 8; ++other)
        if (!asked.span.contains({other->first, other->first + 1}))
            take_once("with", other->second);
}

// As they stand in words/clues.txt.
std::string_view learned_clues();

// How much each of them counts.
const learning::Weights& weights();

// Takes other clues than those of words/clues.txt, to measure what is found in texts that weren't learned
// from.
void replace_clues(std::string_view lines);

// The logarithm of the odds that the answer is yes.
std::vector<double> judge(const Clues& clues, const std::vector<Asked>& asked);
double judge(const Clues& clues, const Person& person, const std::vector<NameWord>& words);

}
