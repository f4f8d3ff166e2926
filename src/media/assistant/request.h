#pragma once

#include "domain/records/ai.h"
#include "media/assistant/known_piece.h"
#include "media/assistant/operations.h"

namespace vellamor::media
{

// Describes the piece in words and asks for operations.
AiRequest operations_request(const KnownPiece& piece, std::string project_id);

// At most forty. One that can't be read is left without a kind, so that the review tells of it.
std::vector<Operation> read_operations(const Json& answer);

AppError wrong_answer();

}
