#pragma once

#include <set>
#include <string>
#include <string_view>

namespace vellamor::editorial
{

// What a text is about, as its title says it. Such words have to come again and again, and to be said.
class Topic
{
public:
    explicit Topic(std::string_view title = {});

    // "probiótico" where the title has "Probióticos".
    bool has(std::string_view word) const;

private:
    std::set<std::string> forms;
};

}
