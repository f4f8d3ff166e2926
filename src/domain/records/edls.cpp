#include "domain/records/edls.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const EditDecisionList*)
{
    static const store::DocumentKind kind = store::describe<EditDecisionList>({
        .table = "edls",
        .entity = EntityKind::EDL,
        .plural = "edls",
        .keys = {"piece_id", "session_id", "revision"},
        .called = "edición de la pieza",
        .belongs_to = {{"piece_id", EntityKind::PIECE}},
    });
    return kind;
}

}
