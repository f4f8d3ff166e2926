#pragma once

#include "core/records/entities.h"

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <stop_token>

namespace vellamor
{

// Tells everybody who listens at this moment. Nobody is waited for: a listener that falls too far behind
// misses the oldest events, is told how many, and goes on. What it carries is finished JSON, so that the
// context needs no record to be known; core/records/events.h and domain/records/events.h hold the events that
// there are.
class EventBus
{
    struct Listener;

public:
    struct Received {
        std::shared_ptr<const std::string> event;
        std::uint64_t missed = 0;
    };

    class Subscription
    {
    public:
        explicit Subscription(std::shared_ptr<Listener> listener) : listener(std::move(listener)) {}

        // Waits; nothing comes back once a stop is asked for, the bus is closed or the time is up.
        std::optional<Received> next(std::stop_token stop,
                                     std::chrono::milliseconds longest = std::chrono::hours(24));
        bool is_closed() const;

    private:
        std::shared_ptr<Listener> listener;
    };

    ~EventBus() { close(); }

    void publish(std::string event);
    Subscription subscribe();
    void close();

private:
    std::mutex mutex;
    std::vector<std::weak_ptr<Listener>> listeners;
    bool closed = false;
};

void entity_changed(EventBus& bus, EntityKind entity, std::string id);
// For what changes records of many kinds at once: whoever shows any reads them anew.
void everything_changed(EventBus& bus);

}
