#include "core/json.h"
#include "core/kinds_fixture.h"
#include "core/records/events.h"

#include <gtest/gtest.h>

#include <thread>

namespace vellamor
{

namespace
{

std::string id_of(const std::optional<EventBus::Received>& received)
{
    return received ? from_value<EntityChanged>(parse_json(*received->event).at("payload")).id : "nothing";
}

}

TEST(EventBus, EveryListenerHearsWhatComesAfterItInOneOrder)
{
    EventBus bus;
    entity_changed(bus, EntityKind::SHEEP, "lost");
    auto first = bus.subscribe();
    entity_changed(bus, EntityKind::SHEEP, "a");
    auto second = bus.subscribe();
    entity_changed(bus, EntityKind::SHEEP, "b");
    for (const auto* id : {"a", "b"})
        EXPECT_EQ(id_of(first.next({})), id);
    EXPECT_EQ(id_of(second.next({})), "b");
    EXPECT_EQ(id_of(second.next({}, std::chrono::milliseconds(0))), "nothing");
}

TEST(EventBus, SlowListenerIsToldHowManyEventsItMissed)
{
    EventBus bus;
    auto slow = bus.subscribe();
    for (int event = 0; event < 1026; ++event)
        entity_changed(bus, EntityKind::SHEEP, std::to_string(event));
    const auto received = slow.next({});
    EXPECT_EQ(received->missed, 2);
    EXPECT_EQ(id_of(received), "2");
    EXPECT_EQ(slow.next({})->missed, 0);
}

TEST(EventBus, WaitingEndsWithAStopAndWithTheBus)
{
    auto bus = std::make_unique<EventBus>();
    auto listener = bus->subscribe();
    std::stop_source stop;
    {
        const std::jthread user([&] { stop.request_stop(); });
        EXPECT_FALSE(listener.next(stop.get_token()));
    }
    EXPECT_FALSE(listener.is_closed());
    // What was published before the end is still delivered.
    entity_changed(*bus, EntityKind::SHEEP, "last");
    const std::jthread program([&] { bus.reset(); });
    EXPECT_EQ(id_of(listener.next({})), "last");
    EXPECT_FALSE(listener.next({}));
    EXPECT_TRUE(listener.is_closed());
}

TEST(AppEvent, IsWrittenAsThePageReadsIt)
{
    EXPECT_EQ(to_event_json(Notice{"info", "Hola"}),
              R"({"type":"NOTICE","payload":{"level":"info","message":"Hola"}})");
}

}
