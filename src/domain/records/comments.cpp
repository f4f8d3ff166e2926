#include "domain/records/comments.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const ScriptComment*)
{
    static const store::DocumentKind kind = store::describe<ScriptComment>({
        .table = "script_comments",
        .entity = EntityKind::SCRIPT_COMMENT,
        .plural = "",
        .keys = {"script_id"},
        .in_columns = true,
        .called = "comentario",
        .belongs_to = {{"script_id", EntityKind::SCRIPT}},
    });
    return kind;
}

}
