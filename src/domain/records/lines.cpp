#include "domain/records/lines.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const EditorialLine*)
{
    static const store::DocumentKind kind = store::describe<EditorialLine>({
        .table = "editorial_lines",
        .entity = EntityKind::LINE,
        .plural = "lines",
        .keys = {"identity_id"},
        .called = "línea editorial",
    });
    return kind;
}

}
