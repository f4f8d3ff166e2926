#pragma once

#include "media/assistant/known_piece.h"
#include "media/assistant/review.h"

namespace vellamor::media
{

// While an AI answers, the user goes on editing. Its operations speak of the piece that was sent: each is
// carried over to the words, the source or the click for which it was made.
Reviewed review_answer(const KnownPiece& sent, KnownPiece present, std::vector<Operation> operations);

}
