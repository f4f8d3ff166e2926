#include "domain/records/clips.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const ClipCandidate*)
{
    static const store::DocumentKind kind = store::describe<ClipCandidate>({
        .table = "clip_candidates",
        .entity = EntityKind::CLIP_CANDIDATE,
        .plural = "clip_candidates",
        .keys = {"session_id", "status"},
        .called = "propuesta de clip",
        .belongs_to = {{"session_id", EntityKind::SESSION}},
    });
    return kind;
}

}
