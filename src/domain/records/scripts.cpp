#include "domain/records/scripts.h"

#include "core/store/document_kind.h"
#include "core/text.h"
#include "domain/records/kinds.h"
#include "domain/script_text.h"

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

static AppError explain_deleted_text(Queries& database, const std::string& id)
{
    const auto piece = database.query_first<std::string>(
        "SELECT id FROM content_pieces WHERE script_id = ? AND deleted_at IS NOT NULL", id);
    return explain_deleted_piece(database, *piece);
}

const store::DocumentKind& document_kind(const Script*)
{
    static const store::DocumentKind kind = store::describe<Script>({
        .table = "scripts",
        .entity = EntityKind::SCRIPT,
        .plural = "scripts",
        .keys = {"project_id", "line_id", "status"},
        // The text of a publication goes where that goes, unless another piece has the same.
        .trash = {.holds = fmt::format("id IN (SELECT script_id FROM content_pieces WHERE deleted_at IS NOT "
                                       "NULL AND {}) AND id NOT IN (SELECT script_id FROM content_pieces "
                                       "WHERE deleted_at IS NULL AND script_id IS NOT NULL)",
                                       IS_PUBLICATION),
                  .explain = explain_deleted_text},
        .called = "guion",
        .belongs_to = {{"project_id", EntityKind::PROJECT}},
        .details = {{"script_provenance", "script_id"},
                    {"script_imports", "script_id"},
                    {"publication_resting_sources", "script_id"},
                    {"evidence_excluded_sentences", "owner_id"}},
        .index_entry =
            [](const Script& script) {
                std::string body = plain_text(script);
                for (const Scene& scene : script.scenes)
                    if (scripts::is_own_title(scene.title))
                        body += "\n\n" + scene.title;
                return projects::IndexEntry{
                    .title = script.title, .body = std::move(body), .project_id = script.project_id};
            },
    });
    return kind;
}

}
