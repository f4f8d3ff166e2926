#pragma once

#include <functional>

namespace vellamor
{

// While it lives, what this thread asks of a database breaks off as cancelled once nobody waits for the
// answer.
class WantedQueries
{
public:
    // Asked again and again, so it must be quick.
    explicit WantedQueries(std::function<bool()> are_wanted);
    ~WantedQueries();
    WantedQueries(const WantedQueries&) = delete;
    WantedQueries& operator=(const WantedQueries&) = delete;

private:
    const std::function<bool()> are_wanted;
    const std::function<bool()>* const outer;
};

}
