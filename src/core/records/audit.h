#pragma once

#include "core/describe.h"

namespace vellamor
{

// What is worth writing down. The values stand in domain/records/kinds.h.
OPEN_CHOICE(AuditKind)

// Holds identifiers, counts and hashes only, never what the user works on.
struct AuditEvent {
    std::string id;
    std::int64_t schema_version = 1;
    AuditKind kind{};
    std::string at;
    std::optional<std::string> project_id;
    std::optional<std::string> subject;
    Json detail = boost::json::object();
};
RECORD(AuditEvent, id, schema_version, kind, at, project_id, subject, detail)

}
