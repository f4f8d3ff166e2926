#include "core/audit.h"

#include "core/id.h"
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
    // A damaged detail must not hide what happened. Of two columns of one name the first counts.
    return database.query<AuditEvent>(
        "SELECT iif(json_valid(detail), detail, 'null') AS detail, * FROM audit_events "
        "WHERE (?1 IS NULL OR kind = ?1) ORDER BY at DESC, id DESC LIMIT ?2",
        args.kind, std::clamp<std::int64_t>(args.limit.value_or(200), 1, 1000));
}

}
