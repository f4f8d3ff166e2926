#include "domain/interests.h"

#include <algorithm>

namespace vellamor::interests
{

std::vector<std::string> named_terms(const ConflictDisclosure& interest, const prose::PhraseSearch& text)
{
    std::vector<std::string> terms = {interest.entity};
    std::ranges::copy(interest.products, std::back_inserter(terms));
    std::ranges::copy(interest.topics, std::back_inserter(terms));
    std::erase_if(terms, [&](const std::string& term) { return text.find(term).empty(); });
    return terms;
}

bool is_in_period(const ConflictDisclosure& interest, std::string_view day)
{
    return (!interest.period_start || *interest.period_start <= day) &&
           (!interest.period_end || day <= *interest.period_end);
}

}
