#include "editorial/language/topic.h"

#include "domain/spanish/prose.h"

namespace vellamor::editorial
{

// What number and gender leave as it is.
static std::string root_of(std::string_view word)
{
    constexpr std::size_t SHORTEST = 4;
    std::string root = prose::lower_plain_vowels(word);
    for (const char ending : {'s', 'e', 'a', 'o'})
        if (root.size() > SHORTEST && root.ends_with(ending))
            root.pop_back();
    return root;
}

Topic::Topic(std::string_view title)
{
    for (const std::string_view word : prose::words(title))
        roots.insert(root_of(word));
}

bool Topic::has(std::string_view word) const
{
    return roots.contains(root_of(word));
}

}
