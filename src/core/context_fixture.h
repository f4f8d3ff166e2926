#pragma once

#include "core/context.h"
#include "core/temporary_folder.h"

#include <gtest/gtest.h>

namespace vellamor
{

// For tests that need a context: each has an empty data folder, and may send requests to a TestServer.
class ContextFixture : public testing::Test
{
protected:
    // What the bus has told since the last call, as JSON.
    std::vector<std::string> announced()
    {
        std::vector<std::string> events;
        while (const auto received = subscription.next({}, std::chrono::milliseconds(0)))
            events.push_back(to_event_json(*received->event));
        return events;
    }

    static std::string changed(std::string_view entity, std::string_view id)
    {
        return to_event_json(EntityChanged{std::string(entity), std::string(id)});
    }

    const TemporaryFolder folder;
    AppContext context{
        {.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>(), .allow_loopback = true}};
    EventBus::Subscription subscription = context.events.subscribe();
};

}
