#pragma once

#include "library/areas/strategies.h"

namespace vellamor::library
{

CHOICE(MeshStatus, CONFIRMED, PENDING, KEYWORDS_ONLY)

struct AreaView {
    FocusArea area;
    MeshStatus mesh_status{};
    // The whole headings of its terms, as far as they are known.
    std::vector<MeshDescriptor> mesh_details;
    std::vector<StrategyView> strategies;
    // For what the thesaurus was last asked, with an answer.
    std::optional<std::string> search_term;
};
RECORD(AreaView, area, mesh_status, mesh_details, strategies, search_term)

struct AreasState {
    std::string occupation;
    std::optional<std::string> onboarding_completed_at;
    std::vector<AreaView> areas;
    bool offline_mode = false;
};
RECORD(AreasState, occupation, onboarding_completed_at, areas, offline_mode)

struct FocusAreaSaveArgs {
    std::optional<std::string> id;
    std::string label;
    std::optional<FocusAreaKind> kind;
    std::vector<std::string> mesh_uis;
    std::vector<std::string> keywords;
    bool include_guidelines = false;
    std::optional<Audience> audience;
    // Whether the user has seen headings of the thesaurus for it.
    bool mesh_reviewed = false;
    std::optional<std::string> search_term;
};
RECORD(FocusAreaSaveArgs, id, label, kind, DEFAULTED(mesh_uis), DEFAULTED(keywords), include_guidelines,
       audience, DEFAULTED(mesh_reviewed), search_term)

struct OccupationArgs {
    std::string occupation;
};
RECORD(OccupationArgs, occupation)

struct OnboardingCompleteArgs {
    bool skipped = false;
};
RECORD(OnboardingCompleteArgs, DEFAULTED(skipped))

AreasState areas_state(AppContext& context);

// With its searches, or not at all.
AreaView save_area(AppContext& context, const FocusAreaSaveArgs& args);
// Its searches go with it, and what they found; the sources stay in the library.
bool delete_area(AppContext& context, const IdArg& args);

AreasState set_occupation(AppContext& context, const OccupationArgs& args);
// The first time counts.
AreasState complete_onboarding(AppContext& context, const OnboardingCompleteArgs& args);

// For development: makes a new user of the present one.
bool reset_areas(AppContext& context);

}
