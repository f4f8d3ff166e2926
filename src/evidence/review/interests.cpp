#include "evidence/review/interests.h"

#include "core/store/store.h"
#include "core/text.h"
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
    constexpr std::size_t LONGEST_WHOLE_WORD = 4;
    const std::u32string wanted = fold(text::trim(term));
    if (wanted.size() < SHORTEST)
        return false;
    const std::u32string_view text = folded;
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

std::string statement_of(const ConflictDisclosure& interest)
{
    return (interest.sponsored_content ? "Contenido patrocinado. " : "") + interest.statement;
}

std::vector<std::string> coi_statements(const std::vector<ConflictDisclosure>& interests,
                                        std::string_view text)
{
    const InterestSearch search(text);
    std::vector<std::string> statements;
    for (const ConflictDisclosure& interest : interests)
        if (search.concerns(interest))
            statements.push_back(statement_of(interest));
    return statements;
}

}
