#pragma once

#include "core/context.h"
#include "domain/services/ai_gateway.h"
#include "editorial/publications/records.h"

namespace vellamor::editorial
{

CHOICE(PublicationAiKind, DRAFT, REWRITE, ADAPT, HOOKS)

struct PublicationAiPrepareArgs {
    PublicationAiKind kind{};
    std::string piece_id;
    std::optional<std::string> unit_id;
    std::optional<std::string> instruction;
    std::optional<Audience> audience;
    std::optional<PieceKind> target_kind;
};
RECORD(PublicationAiPrepareArgs, kind, piece_id, unit_id, instruction, audience, target_kind)

// What was asked for, for judging the answer.
struct AskedProposal {
    PublicationAiKind kind{};
    // Of the text that comes back.
    PieceKind target_kind{};
    Audience audience{};
    std::string unit_id;
    // What the proposal may tell.
    std::string reference;
    // The text as it was.
    Units units;
    std::vector<std::string> source_ids;
};

AiTask task_of(PublicationAiKind kind, PieceKind publication);
AppError not_connected();

PendingAiRequest prepare_proposal(AppContext& context, const PublicationAiPrepareArgs& args);

}
