#include "core/kinds_fixture.h"
#include "core/store/documents.h"

namespace vellamor
{

OPEN_CHOICE_TEXTS(EntityKind)
OPEN_CHOICE_TEXTS(AuditKind)

std::vector<const store::DocumentKind*> store::document_kinds()
{
    return {};
}

}
