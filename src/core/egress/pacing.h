#pragma once

#include "core/time.h"

#include <map>
#include <mutex>
#include <string>

namespace vellamor
{

// Keeps requests to one host apart, in the order in which they ask.
class Pacing
{
public:
    // The moment at which the next request may start. It is taken, whether it is used or not.
    Deadline take_turn(const std::string& host, std::chrono::milliseconds gap,
                       Deadline now = std::chrono::steady_clock::now())
    {
        const std::scoped_lock lock(mutex);
        Deadline& turn = turns[host];
        turn = std::max(now, turn + gap);
        return turn;
    }

private:
    std::mutex mutex;
    std::map<std::string, Deadline> turns;
};

}
