#pragma once

#include "core/context.h"
#include "domain/records/guardian.h"
#include "domain/records/pieces.h"

namespace vellamor::evidence
{

// What a watch has found. It alerts only once of what has the same key; says whether it did.
bool insert_alert(AppContext& context, Transaction& transaction, GuardianAlert alert, const std::string& key);

struct AlertAckArgs {
    std::string id;
    std::string note;
    bool mark_consensus_change = false;
};
RECORD(AlertAckArgs, id, DEFAULTED(note), DEFAULTED(mark_consensus_change))

GuardianAlert acknowledge(AppContext& context, const AlertAckArgs& args);

// At most 500, the newest first.
std::vector<GuardianAlert> recent_alerts(Queries& database);

struct ReviewedAlertsArgs {
    std::uint32_t most = 0;
};
RECORD(ReviewedAlertsArgs, most)

// As many as are wanted of those that somebody has answered, the newest first. Those with a note come before
// all others.
std::vector<GuardianAlert> reviewed_alerts(Queries& database, const ReviewedAlertsArgs& args);

// Of all that there are.
struct AlertCounts {
    std::uint32_t pending = 0;
    std::uint32_t reviewed = 0;
};
RECORD(AlertCounts, pending, reviewed)

AlertCounts count_alerts(Queries& database);

struct OpenAlert {
    std::string id;
    AlertKind kind{};
    std::string title;
    std::vector<PieceName> pieces;
};
RECORD(OpenAlert, id, kind, title, pieces)

// What has become of sources, and nobody has answered yet. Retractions come first.
std::vector<OpenAlert> urgent_alerts(Queries& database);

}
