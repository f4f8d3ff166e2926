#pragma once

#include "core/context.h"
#include "domain/records/guardian.h"
#include "domain/records/sources.h"

namespace vellamor::evidence
{

// The last outcome of a watch that the user doesn't want.
inline const std::string SWITCHED_OFF = "SWITCHED_OFF";

struct WatchAddArgs {
    WatchKind kind{};
    std::string target;
    std::optional<std::string> source_id;
    std::optional<std::string> line_id;
};
RECORD(WatchAddArgs, kind, target, source_id, line_id)

// One that is there already is only switched on.
GuardianWatch add_watch(AppContext& context, const WatchAddArgs& args);

// For whatever comes to rely on a source. One that the user has switched off stays off.
void ensure_source_watch(AppContext& context, Transaction& transaction, const SourceRecord& source);

// For a source that is deleted: a check would bring it back.
void stop_watching(AppContext& context, Transaction& transaction, const SourceRecord& source);

}
