#include "domain/records/pieces.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

AppError explain_deleted_piece(Queries& database, const std::string& id)
{
    const auto title = database.query_first<std::string>("SELECT title FROM content_pieces WHERE id = ?", id);
    return AppError(ErrorCode::NOT_FOUND, fmt::format("La pieza «{}» está en la papelera.", *title))
        .with_remedy({"Restaurar la pieza", "library.piece_undelete", id});
}

const store::DocumentKind& document_kind(const ContentPiece*)
{
    static const store::DocumentKind kind = store::describe<ContentPiece>({
        .table = "content_pieces",
        .entity = EntityKind::PIECE,
        .plural = "pieces",
        .keys = {"project_id", "status", "script_id", "session_id", "derived_from_piece_id"},
        .in_columns = true,
        .trash = {.holds = "deleted_at IS NOT NULL", .explain = explain_deleted_piece},
        .called = "pieza",
        .belongs_to = {{"project_id", EntityKind::PROJECT}},
        .details = {{"evidence_piece_findings", "piece_id"},
                    {"evidence_excluded_sentences", "owner_id"},
                    {"publication_meta", "piece_id"},
                    {"publication_variant_reasons", "piece_id"},
                    {"privacy_export_scans", "piece_id", {"file"}}},
        .index_entry =
            [](const ContentPiece& piece) {
                return projects::IndexEntry{.title = piece.title, .body = "", .project_id = piece.project_id};
            },
    });
    return kind;
}

}
