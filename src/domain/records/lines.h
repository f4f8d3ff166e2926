#pragma once

#include "domain/records/pieces.h"
#include "domain/records/sources.h"

namespace vellamor
{

// A subject that an author writes about over time; it groups series and projects and feeds ideas.
struct EditorialLine {
    std::string id;
    std::string identity_id;
    std::string name;
    Audience audience{};
    std::vector<std::string> keywords;
    std::vector<std::string> pubmed_queries;
    std::uint16_t cadence_days = 0;
    std::vector<std::string> exclusions;
    std::vector<EvidenceType> evidence_types;
    std::string language_notes;
    bool archived = false;
    std::string created_at;
    std::string updated_at;
};
RECORD(EditorialLine, id, identity_id, name, audience, keywords, pubmed_queries, cadence_days, exclusions,
       evidence_types, language_notes, archived, created_at, updated_at)
DOCUMENT(EditorialLine)

}
