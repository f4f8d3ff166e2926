#include "editorial/language/denied.h"

#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

// "Lo dice mi suegra."
constexpr std::string_view TOLD_BY_OTHERS[] = {"eso dice",    "eso dicen", "lo dice",   "lo dicen",
                                               "asi lo dice", "eso pone",  "eso creen", "eso creia",
                                               "eso crei",    "bueno no"};

}

bool is_taken_back(const std::vector<prose::Sentence>& sentences, std::size_t index)
{
    const std::string& sentence = sentences[index].text;
    // "«La creatina destroza los riñones». Lo oigo a diario."
    constexpr std::string_view QUOTES[] = {"\"", "«", "“"};
    const bool is_last = index + 1 == sentences.size();
    if (!is_last && std::ranges::any_of(QUOTES, [&](auto quote) { return sentence.starts_with(quote); }))
        return true;
    const std::string plain = spoken::plain_sentence(sentence);
    if (spoken::contains_phrase(plain, spoken::REFUTATIONS))
        return true;
    if (is_last)
        return false;
    const std::string next = spoken::plain_sentence(sentences[index + 1].text);
    return spoken::opening_phrase(next, spoken::REFUTATIONS) ||
           spoken::opening_phrase(next, TOLD_BY_OTHERS) ||
           (spoken::opening_phrase(next, spoken::DENIAL_OPENINGS) &&
            (spoken::asks(sentence) || spoken::contains_phrase(plain, spoken::REPORTED_SPEECH)));
}

}
