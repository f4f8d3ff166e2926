#include "core/capitals.h"

#include "core/text.h"

namespace vellamor::text
{

std::string in_capitals(std::string_view text)
{
    std::string capitals;
    std::size_t done = 0;
    for (const std::string_view word : runs_of(text, is_letter)) {
        // The sign and the Greek letter look alike.
        if (word.find("µ") == word.npos && word.find("μ") == word.npos)
            continue;
        const auto place = static_cast<std::size_t>(word.data() - text.data());
        capitals += upper(text.substr(done, place - done)) + std::string(word);
        done = place + word.size();
    }
    return capitals + upper(text.substr(done));
}

}
