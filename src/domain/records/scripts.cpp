#include "domain/records/scripts.h"

#include "core/store/document_kind.h"
#include "core/text.h"
#include "domain/records/kinds.h"

namespace vellamor
{

static std::string joined_text(const Script& script, bool has_notes)
{
    std::vector<std::string_view> passages;
    for (const Scene& scene : script.scenes)
        for (const ScriptBlock& block : scene.blocks)
            if (const auto passage = text::trim(block.text);
                !passage.empty() && (has_notes || block.kind != ScriptBlockKind::NOTE))
                passages.push_back(passage);
    return text::join(passages, "\n\n");
}

std::string plain_text(const Script& script)
{
    return joined_text(script, true);
}

std::string text_without_notes(const Script& script)
{
    return joined_text(script, false);
}

const store::DocumentKind& document_kind(const Script*)
{
    static const store::DocumentKind kind = store::describe<Script>({
        .table = "scripts",
        .entity = EntityKind::SCRIPT,
        .plural = "scripts",
        .keys = {"project_id", "line_id", "status"},
        .called = "guion",
        .belongs_to = {{"project_id", EntityKind::PROJECT}},
        .details = {{"script_provenance", "script_id"},
                    {"script_imports", "script_id"},
                    {"evidence_excluded_sentences", "owner_id"}},
        .index_entry =
            [](const Script& script) {
                return projects::IndexEntry{
                    .title = script.title, .body = plain_text(script), .project_id = script.project_id};
            },
    });
    return kind;
}

}
