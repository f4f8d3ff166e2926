#pragma once

#include "core/time.h"

#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <thread>

namespace vellamor
{

// A thread that runs what it is given, one after the other. What is given throws nothing.
class Worker
{
public:
    Worker();
    // Finishes what was given, without waiting for the time of what was to come later.
    ~Worker();

    void post(std::function<void()> work) { post_at(Deadline::min(), std::move(work)); }

    void post_at(Deadline moment, std::function<void()> work);

private:
    void run();

    std::mutex mutex;
    std::condition_variable given;
    // What has the same moment keeps its order.
    std::multimap<Deadline, std::function<void()>> waiting;
    bool closed = false;
    std::thread thread;
};

}
