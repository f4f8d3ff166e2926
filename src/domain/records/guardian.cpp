#include "domain/records/guardian.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

// One for each work and query. Its alerts go with it, and so does what the user has noted down about them.
const store::DocumentKind& document_kind(const GuardianWatch*)
{
    static const store::DocumentKind kind = store::describe<GuardianWatch>({
        .table = "guardian_watches",
        .entity = EntityKind::GUARDIAN_WATCH,
        .plural = "",
        .keys = {"kind", "target", "enabled"},
        .time = "created_at",
        .called = "vigilancia",
        .details = {{"guardian_alerts", "watch_id"}, {"guardian_seen", "watch_id"}},
    });
    return kind;
}

}
