/*
 * Picks from the declared interests those that a text touches. InterestSearch compares folded
 * characters and holds short terms to whole words; the other searches come from the domain and
 * know more forms of a word. interests_in and interests_stated_with agree for ALL and differ for
 * EARLIER, where the first uses InterestSearch and the second a phrase search. Changing either can
 * change what earlier signatures are compared with.
 */
#include "evidence/review/interests.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/interests.h"
#include "domain/leaving/leaving.h"
#include "domain/spanish/prose.h"
#include "evidence/sources/texts.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

std::u32string fold(std::string_view text)
{
    return text::to_characters(lower_without_marks(text));
}

// "ELA" isn't in "relación", but two of them are "ELAs".
bool ends_word(std::u32string_view rest)
{
    // Just one "s" is skipped: behind "aine", the rest "s, menos" ends the word, but "sa" in
    // "Ainesa" leaves an "a" and doesn't.
    if (rest.starts_with(U's'))
        rest.remove_prefix(1);
    return rest.empty() || !text::is_word_character(rest.front());
}

}

std::vector<ConflictDisclosure> declared_interests(Queries& database)
{
    return store::list_recent<ConflictDisclosure>(database, 1000);
}

InterestSearch::InterestSearch(std::string_view text) : folded(fold(text)) {}

bool InterestSearch::has(std::string_view term) const
{
    constexpr std::size_t SHORTEST = 3;
    // Terms of three or four characters have to stand as a word, while longer ones count anywhere,
    // so "cardio" is found in "cardiopatías".
    constexpr std::size_t LONGEST_WHOLE_WORD = 4;
    const std::u32string wanted = fold(text::trim(term));
    // Also keeps out an empty term, which find would meet at every place.
    if (wanted.size() < SHORTEST)
        return false;
    const std::u32string_view text = folded;
    // Goes on after a hit inside a longer word: in "salud sin sal", "sal" fails at 0 and is found
    // at 10.
    for (std::size_t place = text.find(wanted); place != text.npos; place = text.find(wanted, place + 1))
        if (wanted.size() > LONGEST_WHOLE_WORD ||
            ((place == 0 || !text::is_word_character(text[place - 1])) &&
             ends_word(text.substr(place + wanted.size()))))
            return true;
    return false;
}

bool InterestSearch::concerns(const ConflictDisclosure& interest) const
{
    const auto is_there = [this](const std::string& term) { return has(term); };
    return has(interest.entity) || std::ranges::any_of(interest.products, is_there) ||
           std::ranges::any_of(interest.topics, is_there);
}

std::vector<ConflictDisclosure> interests_in(std::vector<ConflictDisclosure> declared, std::string_view text,
                                             InterestForms forms)
{
    if (declared.empty() || forms == InterestForms::ALL)
        return interests_stated_with(std::move(declared), text, forms);
    const InterestSearch search(text);
    std::erase_if(declared, [&](const ConflictDisclosure& interest) { return !search.concerns(interest); });
    return declared;
}

std::vector<ConflictDisclosure> interests_stated_with(std::vector<ConflictDisclosure> declared,
                                                      std::string_view text, InterestForms forms)
{
    if (declared.empty())
        return declared;
    if (forms == InterestForms::ALL) {
        const interests::Search search(text);
        std::erase_if(declared,
                      [&](const ConflictDisclosure& interest) { return !search.concerns(interest); });
        return declared;
    }
    const prose::PhraseSearch search(text);
    const auto is_missing = [&](const std::string& term) { return search.find(term).empty(); };
    // An interest goes only if its entity, products and topics are all missing. An empty list
    // counts as missing, so without products and topics the entity alone decides.
    std::erase_if(declared, [&](const ConflictDisclosure& interest) {
        return is_missing(interest.entity) && std::ranges::all_of(interest.products, is_missing) &&
               std::ranges::all_of(interest.topics, is_missing);
    });
    return declared;
}

std::vector<std::string> coi_statements(const std::vector<ConflictDisclosure>& interests)
{
    std::vector<std::string> statements;
    for (const ConflictDisclosure& interest : interests)
        statements.push_back(leaving::interest(interest).text);
    return statements;
}

}
