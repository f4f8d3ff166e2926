#include "domain/records/ideas.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const Idea*)
{
    static const store::DocumentKind kind = store::describe<Idea>({
        .table = "ideas",
        .entity = EntityKind::IDEA,
        .plural = "ideas",
        .keys = {"line_id", "status"},
        .called = "idea",
        .index_entry =
            [](const Idea& idea) {
                return projects::IndexEntry{
                    .title = idea.title, .body = idea.summary + " " + idea.rationale, .project_id = {}};
            },
    });
    return kind;
}

}
