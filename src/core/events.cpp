#include "core/events.h"

namespace vellamor
{

namespace
{

constexpr std::size_t MOST_UNREAD = 1024;

}

struct EventBus::Listener {
    mutable std::mutex mutex;
    std::condition_variable_any changed;
    std::deque<std::shared_ptr<const std::string>> unread;
    std::uint64_t missed = 0;
    bool closed = false;
};

void EventBus::publish(std::string event)
{
    const auto shared = std::make_shared<const std::string>(std::move(event));
    // Held throughout, so that every listener sees the same order.
    const std::lock_guard lock(mutex);
    std::erase_if(listeners, [](const auto& listener) { return listener.expired(); });
    for (const auto& weak : listeners) {
        const auto listener = weak.lock();
        if (!listener)
            continue;
        const std::lock_guard listener_lock(listener->mutex);
        if (listener->unread.size() == MOST_UNREAD) {
            listener->unread.pop_front();
            ++listener->missed;
        }
        listener->unread.push_back(shared);
        listener->changed.notify_one();
    }
}

EventBus::Subscription EventBus::subscribe()
{
    auto listener = std::make_shared<Listener>();
    const std::lock_guard lock(mutex);
    listener->closed = closed;
    listeners.push_back(listener);
    return Subscription(std::move(listener));
}

void EventBus::close()
{
    const std::lock_guard lock(mutex);
    closed = true;
    for (const auto& weak : listeners) {
        const auto listener = weak.lock();
        if (!listener)
            continue;
        const std::lock_guard listener_lock(listener->mutex);
        listener->closed = true;
        listener->changed.notify_all();
    }
}

std::optional<EventBus::Received> EventBus::Subscription::next(std::stop_token stop,
                                                               std::chrono::milliseconds longest)
{
    std::unique_lock lock(listener->mutex);
    listener->changed.wait_for(lock, stop, longest,
                               [&] { return !listener->unread.empty() || listener->closed; });
    if (listener->unread.empty() || stop.stop_requested())
        return std::nullopt;
    Received received{.event = std::move(listener->unread.front()),
                      .missed = std::exchange(listener->missed, 0)};
    listener->unread.pop_front();
    return received;
}

bool EventBus::Subscription::is_closed() const
{
    const std::lock_guard lock(listener->mutex);
    return listener->closed && listener->unread.empty();
}

}
