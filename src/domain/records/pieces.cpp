#include "domain/records/pieces.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const ContentPiece*)
{
    static const store::DocumentKind kind = store::describe<ContentPiece>({
        .table = "content_pieces",
        .entity = EntityKind::PIECE,
        .plural = "pieces",
        .keys = {"project_id", "status", "script_id", "session_id", "derived_from_piece_id"},
        .in_columns = true,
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
