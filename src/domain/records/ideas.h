#pragma once

#include "domain/records/pieces.h"

namespace vellamor
{

CHOICE(IdeaOrigin, OWN_PUBLICATION, PUBMED_QUERY, OPENALEX, CROSSREF, GUIDELINE, HEALTH_DAY,
       AUDIENCE_QUESTION, VERIFIED_MISINFORMATION, MANUAL, REUSED_TALK)
CHOICE(IdeaStatus, NEW, ACCEPTED, POSTPONED, DISCARDED, CONVERTED)

struct Idea {
    std::string id;
    std::string identity_id;
    std::optional<std::string> line_id;
    std::string title;
    std::string summary;
    IdeaOrigin origin{};
    std::string origin_ref;
    std::string origin_date;
    std::optional<Audience> audience;
    std::optional<PieceKind> suggested_kind;
    std::string rationale;
    std::vector<std::string> source_ids;
    IdeaStatus status{};
    std::uint8_t priority = 0;
    double relevance = 0;
    std::vector<std::string> tags;
    std::optional<std::string> decision_reason;
    std::optional<std::string> postponed_until;
    std::optional<std::string> converted_script_id;
    std::string created_at;
    std::string updated_at;
};
RECORD(Idea, id, identity_id, line_id, title, summary, origin, origin_ref, origin_date, audience,
       suggested_kind, rationale, source_ids, status, priority, relevance, tags, decision_reason,
       postponed_until, converted_script_id, created_at, updated_at)
DOCUMENT(Idea)

}
