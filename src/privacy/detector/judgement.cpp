#include "privacy/detector/judgement.h"

#include "core/text.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/word_lists.h"
#include "privacy/detector/words.h"

#include <fmt/format.h>

#include <bit>
#include <bitset>
#include <charconv>
#include <unordered_map>

namespace vellamor::privacy
{

namespace
{

// Letters, digits, or a mark.
std::size_t end_of_token(std::string_view text, std::size_t start)
{
    const auto run = [&](auto belongs) -> std::size_t {
        return std::find_if_not(text.begin() + start, text.end(), belongs) - text.begin();
    };
    if (is_letter_byte(text[start]))
        return run(is_letter_byte);
    return text::is_digit(text[start]) ? run(text::is_digit) : start + 1;
}

std::string folded_token(std::string_view token)
{
    // Longer ones are no words.
    if (is_letter_byte(token.front()))
        return plain_latin(token.substr(0, 40));
    if (text::is_digit(token.front()))
        return "#" + std::to_string(std::min<std::size_t>(token.size(), 9));
    return token == "\n" ? "NL" : token == "\t" ? "TAB" : std::string(token);
}

// "En 1906": of who lived then everybody may speak. Not of who was born on "3/4/1948".
bool is_past_year(std::string_view token, std::string_view before)
{
    static const WordList births("nacido nacida nacio naci nac nacimiento n de del / - . :");
    return token.size() == 4 && "1100" <= token && token < "1960" &&
           (token < "1900" || !births.contains(before));
}

learning::Weights& known_weights()
{
    static learning::Weights weights(learned_clues());
    return weights;
}

}

const ClueWord Clues::NOTHING;
const ClueWord Clues::EDGE("EDGE");

namespace
{

// What words are about, by words/kinds.txt, where a word that ends with a dash stands for all that begin so.
class Kinds
{
public:
    Kinds()
    {
        for (const std::string_view line : text::split(find_word_list(word_list_files(), "kinds"), '\n')) {
            const auto words = text::split_white_space(line);
            for (std::size_t at = 1; at < words.size(); ++at) {
                const bool is_beginning = words[at].ends_with('-');
                const std::string_view word = words[at].substr(0, words[at].size() - is_beginning);
                const std::uint64_t hash = learning::hash_of(word);
                may_be_known.set(hash % may_be_known.size());
                (is_beginning ? beginnings : whole).emplace(hash, std::string(words[0]));
            }
        }
    }

    const ClueWord* of(std::string_view word) const
    {
        const ClueWord* known = nullptr;
        learning::for_each_beginning(word, [&](std::uint64_t hash, bool is_whole) {
            if (!may_be_known.test(hash % may_be_known.size()))
                return;
            if (const auto kind = whole.find(hash); is_whole && kind != whole.end())
                known = &kind->second;
            else if (const auto kind = beginnings.find(hash); !known && kind != beginnings.end())
                known = &kind->second;
        });
        return known;
    }

private:
    std::unordered_map<std::uint64_t, ClueWord> whole;
    std::unordered_map<std::uint64_t, ClueWord> beginnings;
    // Most beginnings of words are none of these.
    std::bitset<1 << 17> may_be_known;
};

const ClueWord* kind_of(std::string_view word)
{
    static const Kinds kinds;
    return kinds.of(word);
}

}

const ClueWord& Clues::kind(std::size_t token) const
{
    static const ClueWord CAPITALISED("Cap");
    static const ClueWord OTHER("word");
    constexpr std::size_t LONGEST_PARTICLE = 4;
    if (token >= tokens.size())
        return EDGE;
    const ClueWord*& known = kinds[token];
    if (known)
        return *known;
    const ClueWord& own = word(token);
    known = kind_of(own.text);
    if (!known && text::is_upper_case(text::first_character(text.substr(tokens[token].start))))
        known = &CAPITALISED;
    else if (!known)
        known = own.text.size() <= LONGEST_PARTICLE ? &own : &OTHER;
    return *known;
}

Clues::Clues(std::string_view text, const Matches& found) : text(text)
{
    tokens.reserve(text.size() / 4);
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t end = end_of_token(text, at);
        if (text[at] != ' ' && text[at] != '\r') {
            const std::string_view token = text.substr(at, end - at);
            const bool is_past = is_past_year(token, tokens.empty() ? "" : tokens.back().word.text);
            tokens.push_back({at, is_past ? "#past" : folded_token(token)});
        }
        at = end;
    }
    kinds.resize(tokens.size());
    beginnings.resize(tokens.size());
    for (const DetectorMatch& match : found)
        finds.emplace_back(match.span.start, std::string(match.rule->name));
    std::ranges::sort(finds, {}, [](const auto& find) { return find.first; });
    for (const DetectorMatch& match : found)
        if (match.rule->category != PrivacyCategory::PERSON_NAME && match.severity() != PrivacySeverity::LOW)
            others.emplace_back(match.span.start, std::string(match.rule->name));
    std::ranges::sort(others, {}, [](const auto& other) { return other.first; });
}

std::size_t Clues::token_at(std::size_t place) const
{
    return std::ranges::lower_bound(tokens, place, {}, &Token::start) - tokens.begin();
}

ClueWord form_of_name(const std::vector<NameWord>& words, const Span& name)
{
    std::size_t count = 0;
    bool has_given_name = false;
    bool is_in_capitals = false;
    const auto start_of = [](const NameWord& word) { return word.span.start; };
    for (auto word = std::ranges::lower_bound(words, name.start, {}, start_of);
         word != words.end() && word->span.start < name.end; ++word) {
        count += word->shape != NameWord::Shape::INITIAL;
        has_given_name |= word->known.is_given_name;
        is_in_capitals |= word->shape == NameWord::Shape::CAPITALS;
    }
    return fmt::format("{}{}{}", std::min<std::size_t>(count, 3), has_given_name ? "g" : "",
                       is_in_capitals ? "A" : "");
}

Asked asked_find(const DetectorMatch& found)
{
    return {Question::DATUM, found.span, std::string(found.rule->name)};
}

std::vector<Asked> asked_words(std::string_view text)
{
    std::vector<Asked> asked;
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = end_of_token(text, start);
        if (is_letter_byte(text[start]) || text::is_digit(text[start]))
            asked.push_back({Question::HOME, {start, end}});
        start = end;
    }
    return asked;
}

std::vector<Asked> asked_parts(std::string_view text)
{
    constexpr std::size_t LONGEST = 7000;
    const std::size_t count = text.size() / LONGEST + 1;
    std::vector<Asked> parts;
    for (std::size_t part = 0; part < count; ++part) {
        const std::size_t end =
            part + 1 < count ? text.find(' ', text.size() * (part + 1) / count) : text.size();
        parts.push_back(
            {Question::TEXT, {parts.empty() ? 0 : parts.back().span.end, std::min(end, text.size())}});
    }
    return parts;
}

Sentences::Sentences(std::string_view text) : text(text)
{
    static const Pattern end(R"( \n | (?<= \p{Ll} \p{Ll} \p{Ll} ) [.!?…]+ [»”")]? (?= \s ) )");
    for (const Match& match : end.find_all(text))
        ends.push_back(match[0].end);
    if (ends.empty() || ends.back() < text.size())
        ends.push_back(text.size());
}

std::size_t Sentences::at(std::size_t place) const
{
    return std::min<std::size_t>(std::ranges::upper_bound(ends, place) - ends.begin(), ends.size() - 1);
}

Span Sentences::span(std::size_t number) const
{
    return {number == 0 ? 0 : ends[number - 1], ends[number]};
}

bool Sentences::ends_line(std::size_t number) const
{
    return number + 1 == ends.size() || byte_before(text, ends[number]) == '\n';
}

Asked Sentences::asked(std::size_t number) const
{
    constexpr std::size_t SHORT = 60;
    Span whole = span(number);
    for (std::size_t next = number; whole.size() < SHORT && !ends_line(next);)
        whole.end = ends[++next];
    for (std::size_t first = number; whole.size() < SHORT && first > 0 && !ends_line(first - 1);)
        whole.start = span(--first).start;
    return {Question::SENTENCE, whole};
}

std::string_view learned_clues()
{
    return find_word_list(word_list_files(), "clues");
}

const learning::Weights& weights()
{
    return known_weights();
}

void replace_clues(std::string_view lines)
{
    known_weights() = learning::Weights(lines);
}

std::vector<double> judge(const Clues& clues, const std::vector<Asked>& asked)
{
    const learning::Weights& learned = weights();
    std::vector<double> odds;
    odds.reserve(asked.size());
    for (const Asked& one : asked) {
        double sum = 0;
        clues.of(one, [&](const Clue& clue) { sum += learned(static_cast<char>(one.question), clue); });
        odds.push_back(sum);
    }
    return odds;
}

double judge(const Clues& clues, const Person& person, const std::vector<NameWord>& words)
{
    const learning::Weights& learned = weights();
    double sum = 0;
    clues.of(person, words, [&](const Clue& clue, float share) {
        sum += share * learned(static_cast<char>(Question::PERSON), clue);
    });
    return sum;
}

}
