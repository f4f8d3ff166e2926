/*
 * Runs work on one thread, taken from a map sorted by time. The mutex guards the map and the
 * closing flag, and the condition wakes the thread when either changes.
 */
#include "core/worker.h"

namespace vellamor
{

// The thread is the last member, so what run() uses exists before it starts.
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

void Worker::post_at(Deadline moment, std::function<void()> work)
{
    {
        const std::lock_guard lock(mutex);
        waiting.emplace(moment, std::move(work));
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
        const Deadline next = waiting.begin()->first;
        // Once closed, the time no longer counts.
        if (!closed && next > std::chrono::steady_clock::now()) {
            // Earlier work may come meanwhile, so the loop then looks at the map afresh.
            given.wait_until(lock, next);
            continue;
        }
        const auto work = std::move(waiting.extract(waiting.begin()).mapped());
        // Unlocked, so that the work itself can post more.
        lock.unlock();
        work();
        lock.lock();
    }
}

}
