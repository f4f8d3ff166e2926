#include "media/edls/storage.h"

#include "core/records/sessions.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/time.h"
#include "core/timeline/reading.h"
#include "media/edls/validation.h"

#include <fmt/format.h>

namespace vellamor::media
{

namespace
{

constexpr std::string_view HISTORY = "edl";

// What a save needs of the stored list.
struct StoredList {
    std::string piece_id;
    std::string session_id;
    std::uint32_t revision = 0;
    std::string created_at;
};
RECORD(StoredList, piece_id, session_id, revision, created_at)

}

EditDecisionList store_list(AppContext& context, Transaction& transaction, EditDecisionList edl,
                            std::string_view summary)
{
    const auto session = store::get<RecordingSession>(transaction, edl.session_id);
    edl.duration_ns = timeline::duration_ns(edl);
    check_list(edl, session);
    const auto stored = transaction.query_first<StoredList>(
        "SELECT piece_id, session_id, data ->> 'revision' AS revision, data ->> 'created_at' AS created_at "
        "FROM edls WHERE id = ?",
        edl.id);
    if (stored) {
        if (stored->piece_id != edl.piece_id || stored->session_id != edl.session_id)
            throw AppError::conflict("No se puede cambiar la pieza ni la sesión de una EDL existente.");
        edl.revision = stored->revision + 1;
        edl.created_at = stored->created_at;
    }
    edl.updated_at = now_rfc3339();
    store::save(context, transaction, edl);
    store::record_history(transaction, HISTORY, edl.id, summary, edl);
    return edl;
}

EditDecisionList change_list(AppContext& context, const std::string& id, std::string_view summary,
                             const std::function<void(Transaction&, EditDecisionList&)>& change)
{
    return context.database.write([&](Transaction& transaction) {
        auto edl = store::get<EditDecisionList>(transaction, id);
        change(transaction, edl);
        return store_list(context, transaction, std::move(edl), summary);
    });
}

EditDecisionList save_list(AppContext& context, const EdlSaveArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        if (!transaction.query_first<std::string>("SELECT id FROM edls WHERE id = ?", args.edl.id))
            throw AppError::not_found(to_text(EntityKind::EDL));
        return store_list(context, transaction, args.edl, args.summary.value_or("Edición"));
    });
}

EditDecisionList restore_list(AppContext& context, const EdlRestoreArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        auto edl = store::history_version<EditDecisionList>(transaction, HISTORY, args.edl_id, args.version);
        return store_list(context, transaction, std::move(edl),
                          fmt::format("Restaurada la versión {}", args.version));
    });
}

std::optional<EditDecisionList> list_of_piece(AppContext& context, const std::string& piece_id)
{
    auto lists = store::list_by<EditDecisionList>(context, "piece_id", piece_id);
    return lists.empty() ? std::nullopt : std::optional(std::move(lists.front()));
}

}
