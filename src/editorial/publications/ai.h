#pragma once

#include "editorial/language/openings.h"
#include "editorial/publications/ai_request.h"

namespace vellamor::editorial
{

struct DraftProposal {
    Units units;
    // Nobody knows where they come from.
    std::vector<std::string> unsupported_numbers;
    std::string model;
};
RECORD(DraftProposal, units, unsupported_numbers, model)

struct RewriteProposal {
    std::string unit_id;
    std::string original;
    std::string text;
    VariantCheck check;
    std::string model;
};
RECORD(RewriteProposal, unit_id, original, text, check, model)

struct AdaptProposal {
    PieceKind target_kind{};
    Audience audience{};
    Units units;
    VariantCheck check;
    std::string model;
};
RECORD(AdaptProposal, target_kind, audience, units, check, model)

struct HooksProposal {
    std::vector<HookScore> hooks;
    std::string model;
};
RECORD(HooksProposal, hooks, model)

VARIANT(PublicationAiResult, "type", (DRAFT, DraftProposal), (REWRITE, RewriteProposal),
        (ADAPT, AdaptProposal), (HOOKS, HooksProposal))

struct PublicationAiTaskStatus {
    PublicationAiKind kind{};
    bool available = false;
    std::optional<std::string> provider_label;
    std::optional<std::string> model;
};
RECORD(PublicationAiTaskStatus, kind, available, LEFT_OUT(provider_label), LEFT_OUT(model))

struct PublicationAiStatus {
    bool available = false;
    bool offline = false;
    // The page calls it by its name.
    bool claude = false;
    std::vector<PublicationAiTaskStatus> tasks;
    std::string note;
};
RECORD(PublicationAiStatus, available, offline, claude, tasks, note)

// Drafts, rewrites, adaptations and openings by an AI. Each comes back as a proposal: nothing is applied
// here.
PublicationAiResult run_proposal(AppContext& context, const TokenArg& args);
PublicationAiStatus ai_status(AppContext& context);

}
