#include "domain/records/exports.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const ExportJob*)
{
    static const store::DocumentKind kind = store::describe<ExportJob>({
        .table = "export_jobs",
        .entity = EntityKind::EXPORT,
        .plural = "exports",
        .keys = {"piece_id", "batch_id"},
        .called = "exportación",
        .belongs_to = {{"piece_id", EntityKind::PIECE}},
        .details = {{"media_export_batches", "id", {"output_dir"}, "batch_id"}},
        .paths = {"output_dir", "output_file"},
    });
    return kind;
}

}
