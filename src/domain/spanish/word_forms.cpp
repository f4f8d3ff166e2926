#include "domain/spanish/word_forms.h"

namespace vellamor::word_forms
{

static std::string without_end(const std::string& word, std::size_t count)
{
    return word.substr(0, word.size() - count);
}

std::vector<std::string> singulars(const std::string& word)
{
    constexpr std::size_t SHORTEST = 4;
    std::vector<std::string> forms = {word};
    if (word.size() < SHORTEST || !word.ends_with('s'))
        return forms;
    forms.push_back(without_end(word, 1));
    if (word.ends_with("ces"))
        forms.push_back(without_end(word, 3) + "z");
    else if (word.size() > SHORTEST && word.ends_with("es"))
        forms.push_back(without_end(word, 2));
    return forms;
}

bool differ_in_gender(std::string_view one, std::string_view other, std::size_t shortest)
{
    const auto has_gender = [](std::string_view word) { return word.ends_with('a') || word.ends_with('o'); };
    return one.size() >= shortest && one.size() == other.size() && has_gender(one) && has_gender(other) &&
           one.substr(0, one.size() - 1) == other.substr(0, other.size() - 1);
}

}
