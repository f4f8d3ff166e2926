#pragma once

#include <condition_variable>
#include <mutex>
#include <set>
#include <stop_token>
#include <string>

namespace vellamor::media
{

// Lets one after the other do the work of the same name. Who comes second finds it done.
class Turns
{
public:
    class Turn
    {
    public:
        // Ends with AppError::cancelled() as soon as a stop is asked for.
        Turn(Turns& turns, std::string name, const std::stop_token& stop);
        ~Turn();
        Turn(const Turn&) = delete;
        Turn& operator=(const Turn&) = delete;

    private:
        Turns& turns;
        const std::string name;
    };

private:
    std::mutex mutex;
    std::condition_variable_any ended;
    std::set<std::string> taken;
};

}
