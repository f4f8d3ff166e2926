#pragma once

#include "core/context.h"

namespace vellamor::evidence
{

struct DemoSeed {
    std::string script_id;
    std::string piece_id;
};
RECORD(DemoSeed, script_id, piece_id)

// For the development server: a script that states figures, and a post about it that waits for its review.
DemoSeed seed_demo(AppContext& context);

}
