#include "privacy/detector/judgement.h"

#include "core/text.h"
#include "privacy/detector/word_lists.h"
#include "privacy/detector/words.h"

#include <bit>
#include <charconv>

namespace vellamor::privacy
{

namespace
{

constexpr std::uint64_t hash_of(std::string_view text)
{
    std::uint64_t hash = 0xcbf29ce484222325;
    for (const char byte : text)
        hash = (hash ^ static_cast<unsigned char>(byte)) * 0x100000001b3;
    return hash;
}

std::uint64_t hash_of(Question question, std::string_view kind, std::uint64_t first, std::uint64_t second)
{
    std::uint64_t hash = hash_of(kind) + static_cast<std::uint64_t>(question);
    for (const std::uint64_t part : {first, second})
        hash = (hash ^ part) * 0x9e3779b97f4a7c15 + (hash >> 29);
    return hash;
}

bool is_letter_byte(char byte)
{
    return (byte & 0x80) != 0 || ('a' <= (byte | 0x20) && (byte | 0x20) <= 'z');
}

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
        return fold(token.substr(0, 40));
    if (text::is_digit(token.front()))
        return "#" + std::to_string(std::min<std::size_t>(token.size(), 9));
    return token == "\n" ? "NL" : token == "\t" ? "TAB" : std::string(token);
}

std::string form_of(const NameWord& word)
{
    std::string form(1, "Aaic"[static_cast<int>(word.shape)]);
    if (word.shape == NameWord::Shape::CAPITALS && word.span.size() < 5)
        form += '-';
    form += word.known.is_given_name ? "g" : "";
    form += word.known.is_surname ? "s" : "";
    form += word.known.is_everyday ? "e" : "";
    form += word.known.is_no_name ? "n" : "";
    return form;
}

// "12 345-678A" has the form "99_999-999A".
std::string form_of_number(std::string_view number)
{
    std::string form;
    for (const char byte : number)
        form += text::is_digit(byte) ? '9' : byte == ' ' ? '_' : is_letter_byte(byte) ? 'A' : byte;
    return form;
}

// A plain table with free places, since a long text asks it millions of times.
class Weights
{
public:
    explicit Weights(std::string_view lines) : table(std::bit_ceil(lines.size() / 8 + 2))
    {
        for (const std::string_view line : text::split(lines, '\n')) {
            const auto parts = text::split(line, ' ');
            if (parts.size() != 5)
                continue;
            const auto question = static_cast<Question>(parts[0][0]);
            const std::uint64_t hash = hash_of(question, parts[1], hash_of(parts[2]), hash_of(parts[3]));
            Entry& entry = table[place_of(hash)];
            entry.hash = hash;
            std::from_chars(parts[4].data(), parts[4].data() + parts[4].size(), entry.weight);
        }
    }

    float operator[](std::uint64_t hash) const { return table[place_of(hash)].weight; }

private:
    struct Entry {
        std::uint64_t hash = 0;
        float weight = 0;
    };

    // Where it is, or would be.
    std::size_t place_of(std::uint64_t hash) const
    {
        std::size_t place = hash & (table.size() - 1);
        while (table[place].hash != 0 && table[place].hash != hash)
            place = (place + 1) & (table.size() - 1);
        return place;
    }

    std::vector<Entry> table;
};

Weights& weights()
{
    static Weights weights(std::ranges::find(word_list_files(), "clues", &WordListFile::name)->words);
    return weights;
}

}

ClueWord::ClueWord(std::string word) : text(std::move(word)), hash(hash_of(text)) {}

const ClueWord Clues::NOTHING;
const ClueWord Clues::EDGE("EDGE");

Clues::Clues(std::string_view text, const Matches& found)
{
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t end = end_of_token(text, at);
        if (text[at] != ' ' && text[at] != '\r')
            tokens.push_back({at, folded_token(text.substr(at, end - at))});
        at = end;
    }
    for (const DetectorMatch& match : found)
        if (match.rule->category != PrivacyCategory::PERSON_NAME && match.severity() != PrivacySeverity::LOW)
            others.emplace_back(match.span.start, std::string(match.rule->name));
    std::ranges::sort(others, {}, [](const auto& other) { return other.first; });
}

std::size_t Clues::token_at(std::size_t place) const
{
    return std::ranges::lower_bound(tokens, place, {}, &Token::start) - tokens.begin();
}

std::vector<Asked> asked_names(const std::vector<NameWord>& words)
{
    const auto form_at = [&](std::size_t word, std::size_t second) -> std::string {
        const bool is_joined =
            0 < second && second < words.size() &&
            (words[second].link == NameWord::Link::BLANK || words[second].link == NameWord::Link::PARTICLE);
        return is_joined ? form_of(words[word]) : "";
    };
    std::vector<Asked> asked;
    asked.reserve(words.size());
    for (std::size_t word = 0; word < words.size(); ++word)
        asked.push_back({Question::NAME, words[word].span, form_of(words[word]), form_at(word - 1, word),
                         form_at(word + 1, word + 1)});
    return asked;
}

std::vector<Asked> asked_numbers(std::string_view text)
{
    static const Pattern number(
        R"( (?<! [\p{L}\d] ) (?: [A-Z]{1,10} [\ -]? )?+ \d (?: [\ ./-]? [A-Z]{0,4} \d )++
        (?: [\ -]? [A-Z]{1,2} \b )?+ (?! [\p{L}\d] ) )");
    // "130-149", and payment cards, which have a check of their own
    static const Pattern no_identifier(R"( ^ (?: \d{1,4} - \d{1,4} | (?: \d [ ]? ){16} ) $ )");
    std::vector<Asked> asked;
    for (const Match& match : number.find_all(text)) {
        const std::string_view found = match[0].of(text);
        const auto digits = std::ranges::count_if(found, text::is_digit);
        if (5 <= digits && digits <= 20 && !no_identifier.occurs_in(found))
            asked.push_back({Question::NUMBER, match[0], form_of_number(found), std::to_string(digits)});
    }
    return asked;
}

std::vector<Asked> asked_finds(const Matches& found)
{
    std::vector<Asked> asked;
    for (const DetectorMatch& match : found)
        asked.push_back({Question::FIND, match.span, std::string(match.rule->name)});
    return asked;
}

void replace_clues(std::string_view lines)
{
    weights() = Weights(lines);
}

std::vector<double> judge(const Clues& clues, const std::vector<Asked>& asked)
{
    const Weights& learned = weights();
    std::vector<double> odds;
    odds.reserve(asked.size());
    for (const Asked& one : asked) {
        double sum = 0;
        clues.of(one, [&](const Clue& clue) {
            sum += learned[hash_of(one.question, clue.kind, clue.first.hash, clue.second.hash)];
        });
        odds.push_back(sum);
    }
    return odds;
}

}
