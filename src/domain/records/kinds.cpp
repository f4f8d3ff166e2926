#include "domain/records/kinds.h"

namespace vellamor
{

OPEN_CHOICE_TEXTS(EntityKind)
OPEN_CHOICE_TEXTS(AuditKind)

}
