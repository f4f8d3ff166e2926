#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor::spoken
{

// Texts, such as the sentences of a talk, in which is looked for what another one says. Stop words don't
// count.
class SaidTexts
{
public:
    explicit SaidTexts(const std::vector<std::string_view>& texts);

    // How much of the text each of them says, from 0 to 1.
    std::vector<double> shares(std::string_view text) const;
    // The words that tell something and that none of them says.
    std::vector<std::string> unsaid_words(std::string_view text) const;

private:
    std::vector<std::size_t> texts_with(std::string_view word) const;

    std::size_t count;
    // Each with the texts that say it. By length: those that pass for the same are nearly equally long.
    std::vector<std::map<std::string, std::vector<std::size_t>>> words;
};

}
