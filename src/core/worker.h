#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

namespace vellamor
{

// A thread that runs what it is given, one after the other. What is given throws nothing.
class Worker
{
public:
    Worker();
    // Finishes what was given.
    ~Worker();

    void post(std::function<void()> work);

private:
    void run();

    std::mutex mutex;
    std::condition_variable given;
    std::deque<std::function<void()>> waiting;
    bool closed = false;
    std::thread thread;
};

}
