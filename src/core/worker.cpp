#include "core/worker.h"

namespace vellamor
{

Worker::Worker() : thread([this] { run(); }) {}

Worker::~Worker()
{
    {
        const std::lock_guard lock(mutex);
        closed = true;
    }
    given.notify_one();
    thread.join();
}

void Worker::post(std::function<void()> work)
{
    {
        const std::lock_guard lock(mutex);
        waiting.push_back(std::move(work));
    }
    given.notify_one();
}

void Worker::run()
{
    std::unique_lock lock(mutex);
    while (true) {
        given.wait(lock, [&] { return !waiting.empty() || closed; });
        if (waiting.empty())
            return;
        const auto work = std::move(waiting.front());
        waiting.pop_front();
        lock.unlock();
        work();
        lock.lock();
    }
}

}
