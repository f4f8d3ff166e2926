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

bool is_small(std::string_view word)
{
    return std::ranges::find(SMALL_WORDS, word) != std::end(SMALL_WORDS);
}

bool comes_before(const std::string& a, const std::string& b)
{
    return a.size() != b.size() ? a.size() > b.size() : a < b;
}

void sort_each_once(std::vector<std::string>& words)
{
    std::ranges::sort(words, comes_before);
    const auto repeated = std::ranges::unique(words);
    words.erase(repeated.begin(), repeated.end());
}

std::vector<std::string> telling_words(std::string_view text)
{
    const std::string normal = normalize(text);
    std::vector<std::string> words;
    for (const std::string_view word : text::split_white_space(normal))
        if (word.size() > 1 && !is_small(word))
            words.emplace_back(word);
    sort_each_once(words);
    return words;
}

float shared(const std::vector<std::string>& a, const std::vector<std::string>& b)
{
    if (a.empty() || b.empty())
        return 0;
    std::vector<std::string_view> both;
    std::ranges::set_intersection(a, b, std::back_inserter(both), comes_before);
    return static_cast<float>(both.size()) / static_cast<float>(a.size() + b.size() - both.size());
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

MatchedText::MatchedText(std::string_view text) : padded(fmt::format(" {} ", normalize(text))) {}

bool MatchedText::has(std::string_view phrase) const
{
    return has_normalized(normalize(phrase));
}

bool MatchedText::has_normalized(std::string_view phrase) const
{
    return !phrase.empty() && padded.find(fmt::format(" {} ", phrase)) != padded.npos;
}

float similarity(std::string_view a, std::string_view b)
{
    return shared(telling_words(a), telling_words(b));
}

Title::Title(std::string_view title) : words(telling_words(title))
{
    const std::string normal = normalize(title);
    for (const std::string_view word : text::split_white_space(normal))
        if (is_number(word) || (text::length(word) == 1 && !is_small(word)))
            marks.emplace_back(word);
    sort_each_once(marks);
}

bool Title::is_like(const Title& other) const
{
    return marks == other.marks && shared(words, other.words) >= ALIKE;
}

std::vector<std::string> Title::marking_words() const
{
    // So many may be missing in the other title, and one more tells.
    const auto missing = static_cast<std::size_t>(static_cast<float>(words.size()) * (1 - ALIKE) + 0.001F);
    return {words.begin(), words.begin() + static_cast<std::ptrdiff_t>(std::min(missing + 1, words.size()))};
}

WorkIdentity::WorkIdentity(std::string_view title) : title(title) {}

WorkIdentity::WorkIdentity(const SourceRecord& source)
    : id(source.id), doi(none_if_empty(source.doi)), pmid(none_if_empty(source.pmid)), title(source.title),
      is_preprint(std::ranges::find(source.notices, SourceNotice::PREPRINT) != source.notices.end())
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

// Under what a work is looked up.
std::vector<std::string> marks_of(const WorkIdentity& work)
{
    std::vector<std::string> marks;
    for (const std::string& word : work.title.marking_words())
        marks.push_back("word " + word);
    if (!work.id.empty())
        marks.push_back("id " + work.id);
    if (work.doi)
        marks.push_back("doi " + *work.doi);
    if (work.pmid)
        marks.push_back("pmid " + *work.pmid);
    return marks;
}

}

void WorkIndex::add(WorkIdentity work, std::size_t owner)
{
    for (const std::string& mark : marks_of(work))
        by_mark[mark].push_back(works.size());
    works.emplace_back(std::move(work), owner);
}

std::optional<std::size_t> WorkIndex::find(const WorkIdentity& work) const
{
    std::optional<std::size_t> lowest;
    for (const std::string& mark : marks_of(work))
        if (const auto places = by_mark.find(mark); places != by_mark.end())
            for (const std::size_t place : places->second)
                if (const auto& [known, owner] = works[place];
                    owner < lowest.value_or(static_cast<std::size_t>(-1)) && known.is_same(work))
                    lowest = owner;
    return lowest;
}

}
