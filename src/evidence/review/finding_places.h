#pragma once

#include "core/context.h"
#include "core/records/arguments.h"
#include "domain/records/arguments.h"
#include "evidence/review/content.h"

namespace vellamor::evidence
{

// Where a patient's datum stands in what goes along with a piece or is heard in it.
struct FindingPlace {
    std::string finding_id;
    LeavingPart part{};
    // What the source or the declared interest is called, and its id.
    std::string name;
    std::string id;
    std::int64_t at_ns = 0;
};
RECORD(FindingPlace, finding_id, part, name, id, at_ns)

std::vector<FindingPlace> finding_places(AppContext& context, const PieceArg& args);

}
