#include "domain/records/assets.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const Asset*)
{
    static const store::DocumentKind kind = store::describe<Asset>({
        .table = "assets",
        .entity = EntityKind::ASSET,
        .plural = "",
        .keys = {"kind", "class", "sha256", "project_id", "derived_from"},
        .in_columns = true,
        .time = "created_at",
        .called = "recurso",
        .belongs_to = {{"project_id", EntityKind::PROJECT}},
        .paths = {"path"},
    });
    return kind;
}

}
