#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor::spoken
{

// How much of what a text says another one says too, from 0 to 1. Stop words don't count.
double share_said_in(std::string_view text, std::string_view other);

// The same for many texts at once, as the sentences of a talk.
class SaidTexts
{
public:
    explicit SaidTexts(const std::vector<std::string_view>& texts);

    // What each of them says of the text.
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
