#pragma once

#include "domain/records/pieces.h"

namespace vellamor
{

CHOICE(FocusAreaKind, SPECIALTY, TOPIC)
CHOICE(StrategyPurpose, ARTICLES, GUIDELINES)
CHOICE(StrategyOrigin, RULES, USER_EDITED, AI_PROPOSED)

// A heading of the National Library of Medicine's thesaurus, as it was when the author confirmed it.
struct MeshTerm {
    std::string ui;
    std::string name;
    std::string retrieved_at;
};
RECORD(MeshTerm, ui, name, retrieved_at)

// The whole heading, kept from the answer in which it came.
struct MeshDescriptor {
    std::string ui;
    std::string name;
    std::optional<std::string> scope_note;
    std::vector<std::string> entry_terms;
    std::vector<std::string> tree_numbers;
    std::string retrieved_at;
};
RECORD(MeshDescriptor, ui, name, scope_note, entry_terms, tree_numbers, retrieved_at)

// A subject whose new literature the author follows.
struct FocusArea {
    std::string id;
    std::string label;
    FocusAreaKind kind{};
    std::vector<MeshTerm> mesh_terms;
    std::vector<std::string> keywords;
    bool include_guidelines = false;
    std::optional<Audience> audience;
    std::optional<std::string> line_id;
    std::string created_at;
    std::string updated_at;
};
RECORD(FocusArea, id, label, kind, mesh_terms, keywords, include_guidelines, audience, line_id, created_at,
       updated_at)

// One query for one focus area at one provider. The count is that of the last run that succeeded.
struct SearchStrategy {
    std::string id;
    std::string focus_area_id;
    std::string provider;
    StrategyPurpose purpose{};
    std::string query;
    std::string explanation;
    StrategyOrigin origin{};
    bool enabled = false;
    std::uint32_t recency_days = 0;
    std::optional<std::string> last_run_at;
    std::optional<std::string> last_outcome;
    std::optional<std::uint32_t> last_result_count;
    std::string created_at;
    std::string updated_at;
};
RECORD(SearchStrategy, id, focus_area_id, provider, purpose, query, explanation, origin, enabled,
       recency_days, last_run_at, last_outcome, last_result_count, created_at, updated_at)
DOCUMENT(SearchStrategy)

}
