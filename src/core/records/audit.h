#pragma once

#include "core/describe.h"

namespace vellamor
{

CHOICE(AuditKind, SOURCE_VALIDATED, CLAIM_REVIEWED, PRIVACY_BLOCKED, EXPORT_COMPLETED, EXPORT_BLOCKED,
       RECOVERY_SUCCESS, MODEL_CHANGED, USER_APPROVED, CONSENT_GRANTED, CONSENT_REVOKED, EGRESS_BLOCKED,
       ORIGINAL_DELETED, PROJECT_DELETED, RECORDING_STARTED, RECORDING_FINALIZED, BACKUP_CREATED,
       BACKUP_RESTORED)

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
