#include "core/audit.h"

#include "core/id.h"
#include "core/store/listing.h"
#include "core/text.h"
#include "core/time.h"

#include <fmt/format.h>

namespace vellamor::audit
{

namespace
{

constexpr std::size_t LONGEST_TEXT = 128;

// Identifiers, hashes and short codes are short; what is longer may be what the user works on.
void leave_out_long_texts(Json& value)
{
    if (auto* text = value.if_string()) {
        const std::size_t length = text::length(*text);
        if (length > LONGEST_TEXT)
            *text = fmt::format("[omitido:{}c]", length);
    } else if (auto* list = value.if_array()) {
        for (Json& item : *list)
            leave_out_long_texts(item);
    } else if (auto* object = value.if_object()) {
        for (auto& member : *object)
            leave_out_long_texts(member.value());
    }
}

}

AuditEvent record(Queries& database, AuditEvent event)
{
    event.id = new_id();
    event.at = now_rfc3339();
    leave_out_long_texts(event.detail);
    database.insert("audit_events", event);
    return event;
}

std::vector<AuditEvent> list(Queries& database, const AuditListArgs& args)
{
    static constexpr std::string_view keys[] = {"kind"};
    const Listing events = {
        // A damaged detail must not hide what happened. Of two columns of one name the first counts.
        .columns = "iif(json_valid(detail), detail, 'null') AS detail, *",
        .table = "audit_events",
        .keys = keys,
        .time = "at",
    };
    std::optional<Filter> filter;
    if (args.kind)
        filter = {"kind", std::string(to_text(*args.kind))};
    return list_rows<AuditEvent>(database, events, filter,
                                 std::clamp<std::int64_t>(args.limit.value_or(200), 1, 1000));
}

}
