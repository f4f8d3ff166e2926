#pragma once

#include "core/describe.h"

namespace vellamor
{

// What the user's work consists of, by the names that events, searches and histories use. The values stand in
// domain/records/kinds.h.
OPEN_CHOICE(EntityKind)

}
