#pragma once

#include "core/context.h"
#include "core/records/arguments.h"
#include "domain/records/arguments.h"
#include "domain/records/pieces.h"
#include "library/derived/proposals.h"

namespace vellamor::library
{

struct OneTakeAcceptArgs {
    std::string session_id;
    std::vector<std::string> proposal_ids;
};
RECORD(OneTakeAcceptArgs, session_id, proposal_ids)

struct OneTakeAcceptance {
    // The piece that stands for the whole recording.
    std::string master_piece_id;
    std::vector<ContentPiece> pieces;
};
RECORD(OneTakeAcceptance, master_piece_id, pieces)

// Anew, beside those that have become pieces already.
DerivedPlan plan_pieces(AppContext& context, const SessionArg& args);
// Of every status.
std::vector<DerivedProposal> stored_proposals(AppContext& context, const SessionArg& args);
// Says whether it was still there to be set aside.
bool discard_proposal(AppContext& context, const IdArg& args);
// All of them or none.
OneTakeAcceptance accept_proposals(AppContext& context, const OneTakeAcceptArgs& args);

// What the author's publications may have, unless he has said otherwise here.
PlatformLimits platform_limits(Queries& database);
PlatformLimits set_platform_limits(AppContext& context, const PlatformLimits& limits);

}
