#pragma once

#include "core/events.h"
#include "core/records/jobs.h"

namespace vellamor
{

// Something that is stored was written or deleted.
struct EntityChanged {
    EntityKind entity{};
    std::string id;
};
RECORD(EntityChanged, entity, id)

struct ConnectivityChanged {
    bool online = false;
};
RECORD(ConnectivityChanged, online)

struct Notice {
    std::string level;
    std::string message;
};
RECORD(Notice, level, message)

VARIANT(CoreEvent, "type", (JOB_UPDATED, Job), (ENTITY_CHANGED, EntityChanged),
        (CONNECTIVITY_CHANGED, ConnectivityChanged), (NOTICE, Notice))

// {"type": "ENTITY_CHANGED", "payload": {…}}, as the page receives it.
std::string event_json(const VariantType& events, const void* event);

inline std::string to_event_json(const CoreEvent& event)
{
    return event_json(description<CoreEvent>, &event);
}

// publish(context.events, ConnectivityChanged{.online = true})
inline void publish(EventBus& bus, const CoreEvent& event)
{
    bus.publish(to_event_json(event));
}

// The same form as a TypeScript type.
std::string event_typescript(TypeScript& types, const VariantType& events);

}
