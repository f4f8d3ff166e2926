#pragma once

#include "core/context.h"
#include "domain/records/focus_areas.h"
#include "library/areas/specialties.h"
#include "library/request_failure.h"

namespace vellamor::library
{

struct AreaLookupArgs {
    std::string label;
    std::optional<std::string> search_term;
};
RECORD(AreaLookupArgs, label, search_term)

struct MeshLookupGroup {
    std::string term;
    bool from_catalog = false;
    // All that there are for the term.
    std::uint32_t total = 0;
    // The first of them, without those of the groups before.
    std::vector<MeshDescriptor> descriptors;
    std::vector<std::string> not_found;
    std::optional<std::string> query_translation;
};
RECORD(MeshLookupGroup, term, from_catalog, total, descriptors, not_found, query_translation)

struct AreaLookupResult {
    std::string label;
    FocusAreaKind kind{};
    std::optional<Specialty> specialty;
    ProviderOutcome outcome{};
    std::optional<std::string> message;
    std::vector<MeshLookupGroup> groups;
    std::string retrieved_at;
};
RECORD(AreaLookupResult, label, kind, specialty, outcome, message, groups, retrieved_at)

// Asks the MeSH thesaurus for the headings of a subject. What it answers is kept: an area takes no others.
AreaLookupResult look_up_area(AppContext& context, const AreaLookupArgs& args);

// The whole headings of these terms, as the thesaurus last gave them, in no order.
std::vector<MeshDescriptor> known_descriptors(Queries& database, const std::vector<MeshTerm>& terms);

}
