#pragma once

#include "core/describe.h"

namespace vellamor
{

CHOICE(WatchKind, DOI, PMID, PUBMED_QUERY)
CHOICE(AlertKind, RETRACTION, CORRECTION, EXPRESSION_OF_CONCERN, PUBLISHED_VERSION_OF_PREPRINT,
       NEW_POTENTIALLY_RELEVANT_ARTICLE, DEMONSTRATED_CONSENSUS_CHANGE)

// A work or a query that is looked up again from time to time.
struct GuardianWatch {
    std::string id;
    WatchKind kind{};
    std::string target;
    std::optional<std::string> source_id;
    std::optional<std::string> line_id;
    bool enabled = false;
    std::optional<std::string> last_checked_at;
    std::optional<std::string> last_outcome;
    std::string created_at;
};
RECORD(GuardianWatch, id, kind, target, source_id, line_id, enabled, last_checked_at, last_outcome,
       created_at)
DOCUMENT(GuardianWatch)

struct GuardianAlert {
    std::string id;
    std::string watch_id;
    AlertKind kind{};
    std::string title;
    std::string explanation;
    std::optional<std::string> source_id;
    std::optional<std::string> new_source_id;
    std::vector<std::string> affected_piece_ids;
    std::vector<std::string> affected_claim_ids;
    bool acknowledged = false;
    std::optional<std::string> human_note;
    std::string detected_at;
};
RECORD(GuardianAlert, id, watch_id, kind, title, explanation, source_id, new_source_id, affected_piece_ids,
       affected_claim_ids, acknowledged, human_note, detected_at)

}
