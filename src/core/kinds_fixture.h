#pragma once

#include "core/records/audit.h"
#include "core/records/entities.h"

namespace vellamor
{

// What the program keeps is listed above the core. Its tests have kinds of their own.
OPEN_CHOICE_VALUES(EntityKind, (SHEEP, "sheep"))
OPEN_CHOICE_VALUES(AuditKind, SHEARED, SOLD)

}
