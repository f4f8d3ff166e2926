#pragma once

#include "core/context.h"
#include "domain/leaving/leaving.h"
#include "domain/records/arguments.h"

namespace vellamor::evidence
{

// Where each patient's datum stands in what leaves with a piece.
std::vector<FindingPlace> finding_places(AppContext& context, const PieceArg& args);

}
