#include "library/likeness.h"

#include "core/text.h"
#include "library/matching.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::library
{

namespace
{

constexpr float ALIKE = 0.9F;

constexpr std::string_view SMALL_WORDS[] = {
    "a",  "al", "con", "de", "del", "el", "en",  "la", "las", "los", "o",  "para", "por", "que",
    "se", "un", "una", "y",  "the", "of", "and", "in", "for", "to",  "on", "with", "an",  "is"};
constexpr std::size_t LONGEST_SMALL_WORD = 4;

bool is_small(std::string_view word)
{
    return word.size() <= LONGEST_SMALL_WORD && std::ranges::find(SMALL_WORDS, word) != std::end(SMALL_WORDS);
}

void sort_each_once(WordSet& words)
{
    std::ranges::sort(words);
    const auto repeated = std::ranges::unique(words);
    words.erase(repeated.begin(), repeated.end());
}

WordSet words_that_tell(std::string_view normal)
{
    WordSet words;
    for (const std::string_view word : text::split_white_space(normal))
        if (word.size() > 1 && !is_small(word))
            words.push_back(std::hash<std::string_view>()(word));
    sort_each_once(words);
    return words;
}

float shared(const WordSet& a, const WordSet& b)
{
    if (a.empty() || b.empty())
        return 0;
    std::size_t both = 0;
    for (auto one = a.begin(), other = b.begin(); one != a.end() && other != b.end();)
        if (*one < *other)
            ++one;
        else if (*other < *one)
            ++other;
        else
            ++both, ++one, ++other;
    return static_cast<float>(both) / static_cast<float>(a.size() + b.size() - both);
}

// "Fase II" is never "fase III".
bool is_number(std::string_view word)
{
    return std::ranges::any_of(word, text::is_digit) || word.find_first_not_of("ivx") == word.npos;
}

std::optional<std::string> none_if_empty(const std::optional<std::string>& text)
{
    return text && !text->empty() ? text : std::nullopt;
}

}

MatchedText::MatchedText(std::string_view text) : words(lower_words(text)) {}

bool MatchedText::has(std::string_view phrase) const
{
    return has_words(lower_words(phrase));
}

bool MatchedText::has_words(std::string_view phrase) const
{
    return text::has_phrase(words, phrase);
}

float similarity(std::string_view a, std::string_view b)
{
    return shared(words_that_tell(lower_words(a)), words_that_tell(lower_words(b)));
}

Title::Title(std::string_view title)
{
    const std::string normal = lower_words(title);
    words = words_that_tell(normal);
    for (const std::string_view word : text::split_white_space(normal))
        if (is_number(word) || (text::length(word) == 1 && !is_small(word)))
            marks.push_back(std::hash<std::string_view>()(word));
    sort_each_once(marks);
}

bool Title::is_like(const Title& other) const
{
    return marks == other.marks && shared(words, other.words) >= ALIKE;
}

std::size_t Title::most_missing() const
{
    return static_cast<std::size_t>(static_cast<float>(words.size()) * (1 - ALIKE) + 0.001F);
}

WorkIdentity::WorkIdentity(std::string_view title) : title(title) {}

WorkIdentity::WorkIdentity(const SourceRecord& source)
    : WorkIdentity(source.id, source.title, source.doi, source.pmid, source.notices)
{
}

WorkIdentity::WorkIdentity(std::string id, std::string_view title, const std::optional<std::string>& doi,
                           const std::optional<std::string>& pmid, const std::vector<SourceNotice>& notices)
    : id(std::move(id)), doi(none_if_empty(doi)), pmid(none_if_empty(pmid)), title(title),
      is_preprint(std::ranges::find(notices, SourceNotice::PREPRINT) != notices.end())
{
}

bool WorkIdentity::is_same(const WorkIdentity& other) const
{
    if ((!id.empty() && id == other.id) || (doi && doi == other.doi) || (pmid && pmid == other.pmid))
        return true;
    const bool are_registered_apart = (doi && other.doi) || (pmid && other.pmid);
    return (!are_registered_apart || is_preprint != other.is_preprint) && title.is_like(other.title);
}

namespace
{

WordSet numbers_of(const WorkIdentity& work)
{
    WordSet numbers;
    for (const auto& number : {std::optional(work.id), work.doi, work.pmid})
        if (number && !number->empty())
            numbers.push_back(std::hash<std::string>()(*number));
    return numbers;
}

}

void WorkIndex::add(WorkIdentity work, std::size_t owner)
{
    const auto place = static_cast<std::uint32_t>(works.size());
    for (const std::size_t number : numbers_of(work))
        by_number[number].push_back(place);
    for (const std::size_t word : work.title.telling_words())
        by_word[word].push_back(place);
    works.emplace_back(std::move(work), owner);
}

std::optional<std::size_t> WorkIndex::find(const WorkIdentity& work) const
{
    std::optional<std::size_t> lowest;
    const auto look_among = [&](const Places& places) {
        for (const std::uint32_t place : places)
            if (const auto& [known, owner] = works[place];
                owner < lowest.value_or(static_cast<std::size_t>(-1)) && known.is_same(work))
                lowest = owner;
    };
    for (const std::size_t number : numbers_of(work))
        if (const auto places = by_number.find(number); places != by_number.end())
            look_among(places->second);

    // Of so many words that not all of them may be missing, a title that is like this one has at least one.
    // The rarest are in the fewest titles.
    static const Places NOWHERE;
    std::vector<const Places*> having;
    for (const std::size_t word : work.title.telling_words()) {
        const auto places = by_word.find(word);
        having.push_back(places == by_word.end() ? &NOWHERE : &places->second);
    }
    std::ranges::sort(having, {}, [](const Places* places) { return places->size(); });
    having.resize(std::min(having.size(), work.title.most_missing() + 1));
    for (const Places* places : having)
        look_among(*places);
    return lowest;
}

}
