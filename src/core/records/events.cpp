#include "core/records/events.h"

#include "core/typescript.h"

#include <fmt/format.h>

namespace vellamor
{

std::string event_json(const VariantType& events, const void* event)
{
    const auto [index, payload] = events.held(event);
    const Alternative& alternative = events.alternatives()[index];
    std::string text = R"({"type":")" + std::string(alternative.tag) + R"(","payload":)";
    alternative.type->write(text, payload);
    return text + "}";
}

std::string event_typescript(TypeScript& types, const VariantType& events)
{
    std::string text;
    for (const Alternative& alternative : events.alternatives())
        text += fmt::format("\n    | {{ type: \"{}\"; payload: {} }}", alternative.tag,
                            types.result(*alternative.type));
    return text;
}

void entity_changed(EventBus& bus, EntityKind entity, std::string id)
{
    publish(bus, EntityChanged{entity, std::move(id)});
}

void everything_changed(EventBus& bus)
{
    for (std::size_t kind = 0; kind < description<EntityKind>.choices().size(); ++kind)
        entity_changed(bus, static_cast<EntityKind>(kind), "restore");
}

}
