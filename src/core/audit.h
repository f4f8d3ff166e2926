#pragma once

#include "core/records/audit.h"
#include "core/store/database.h"

namespace vellamor::audit
{

// Writes down what happened, and returns it as written. The id and the time are given here, and long texts in
// the detail are left out.
//
//     audit::record(context, {.kind = AuditKind::CONSENT_GRANTED, .subject = "consent:" + id});
AuditEvent record(Queries& database, AuditEvent event);

struct AuditListArgs {
    std::optional<AuditKind> kind;
    std::optional<std::int64_t> limit;
};
RECORD(AuditListArgs, kind, limit)

// The newest first.
std::vector<AuditEvent> list(Queries& database, const AuditListArgs& args);

}
