#pragma once

#include "media/assistant/known_piece.h"
#include "media/assistant/operations.h"
#include "media/assistant/records.h"

namespace vellamor::media
{

struct Reviewed {
    // In the order in which the piece shows them.
    std::vector<AssistantProposal> proposals;
    std::vector<AssistantRejection> rejected;
};

// Each operation becomes a proposal, or is rejected with a reason for the user. They are judged by what the
// piece says and has, and by those accepted before them.
Reviewed review_operations(const KnownPiece& piece, const std::vector<Operation>& operations);

AssistantRejection reject(const Operation& operation, std::string_view rule, std::string reason);

}
