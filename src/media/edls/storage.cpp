#include "media/edls/storage.h"

#include "core/store/history.h"
#include "core/store/store.h"
#include "core/time.h"
#include "domain/records/kinds.h"
#include "domain/records/sessions.h"
#include "domain/sessions/transcripts.h"
#include "domain/timeline/reading.h"
#include "media/edls/merge.h"
#include "media/edls/subtitles.h"
#include "media/edls/validation.h"

#include <fmt/format.h>

namespace vellamor::media
{

namespace
{

constexpr std::string_view HISTORY = "edl";
const std::string EDITED = "Edición";

const store::DocumentKind& lists()
{
    return store::kind_of<EditDecisionList>();
}

// What a save needs of the stored list, without reading it.
struct StoredList {
    std::string piece_id;
    std::string session_id;
    std::uint32_t revision = 0;
    std::string created_at;
};
RECORD(StoredList, piece_id, session_id, revision, created_at)

std::optional<StoredList> find_stored(Transaction& transaction, const std::string& id)
{
    return transaction.query_first<StoredList>(
        fmt::format("SELECT piece_id, session_id, revision, created_at FROM edls WHERE id = ? AND {}",
                    store::shown<EditDecisionList>()),
        id);
}

EditDecisionList with_heard(Queries& database, EditDecisionList edl)
{
    const auto is_unknown = [](const auto& subtitle) { return !subtitle.content.heard; };
    if (std::ranges::any_of(timeline::items<SubtitleItem>(edl, timeline::Hidden::INCLUDED), is_unknown))
        if (const auto transcript = sessions::latest_transcript(database, edl.session_id))
            recall_heard(edl, *transcript);
    return edl;
}

// Whoever edited an older revision than the stored one takes nothing back that others have changed since.
EditDecisionList with_newer_changes(Transaction& transaction, const EditDecisionList& edl)
{
    const auto stored = find_stored(transaction, edl.id);
    if (!stored)
        throw store::missing(transaction, store::kind_of<EditDecisionList>(), edl.id);
    if (edl.revision >= stored->revision)
        return edl;
    const auto base =
        store::replaced_state<EditDecisionList>(transaction, edl.id, std::to_string(edl.revision));
    if (base)
        return merge_lists(with_heard(transaction, *base), edl, get_list(transaction, edl.id));
    store::keep_replaced(transaction, lists(), edl.id, "Antes de un cambio en otra ventana");
    return edl;
}

// Of a stored list that is a version already, no copy is made.
EditDecisionList put(AppContext& context, Transaction& transaction, EditDecisionList edl,
                     std::optional<std::int64_t> replaced_version)
{
    const auto session = store::get<RecordingSession>(transaction, edl.session_id);
    edl.duration_ns = timeline::duration_ns(edl);
    check_list(edl, session);
    const auto stored = find_stored(transaction, edl.id);
    if (stored) {
        if (stored->piece_id != edl.piece_id || stored->session_id != edl.session_id)
            throw AppError::conflict(
                "No se puede cambiar la pieza ni la sesión de una edición que ya existe.");
        edl.revision = stored->revision + 1;
        edl.created_at = stored->created_at;
        store::remember_replaced(transaction, lists(), edl.id,
                                 store::KnownState{std::to_string(stored->revision), replaced_version});
    }
    // An older version knows an older title, which nobody has reviewed.
    if (auto title = transaction.query_first<std::string>("SELECT title FROM content_pieces WHERE id = ?",
                                                          edl.piece_id))
        edl.title = *std::move(title);
    edl.updated_at = now_rfc3339();
    store::save(context, transaction, edl);
    return edl;
}

}

std::optional<EditDecisionList> find_list(Queries& database, const std::string& id)
{
    auto edl = store::find<EditDecisionList>(database, id);
    return edl ? std::optional(with_heard(database, *std::move(edl))) : std::nullopt;
}

EditDecisionList get_list(Queries& database, const std::string& id)
{
    return with_heard(database, store::get<EditDecisionList>(database, id));
}

EditDecisionList store_list(AppContext& context, Transaction& transaction, EditDecisionList edl,
                            std::string_view summary)
{
    std::optional<std::int64_t> replaced;
    if (transaction.query_first<std::string>("SELECT id FROM edls WHERE id = ?", edl.id))
        replaced = store::keep_replaced(transaction, lists(), edl.id, EDITED);
    edl = put(context, transaction, std::move(edl), replaced);
    store::keep_version(transaction, lists(), edl.id, summary);
    return edl;
}

EditDecisionList change_list(AppContext& context, const std::string& id, std::string_view summary,
                             const std::function<void(Transaction&, EditDecisionList&)>& change)
{
    return context.database.write([&](Transaction& transaction) {
        auto edl = get_list(transaction, id);
        change(transaction, edl);
        return store_list(context, transaction, std::move(edl), summary);
    });
}

EditDecisionList save_list(AppContext& context, const EdlSaveArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        EditDecisionList edl = with_newer_changes(transaction, args.edl);
        std::optional<std::int64_t> replaced;
        if (store::is_version_due(transaction, lists(), edl.id))
            replaced =
                store::keep_replaced(transaction, lists(), edl.id,
                                     args.summary ? fmt::format("Antes de «{}»", *args.summary) : EDITED);
        return put(context, transaction, std::move(edl), replaced);
    });
}

void keep_list(AppContext& context, const EdlKeepArgs& args)
{
    context.database.write([&](Transaction& transaction) {
        store::keep_replaced(transaction, lists(), args.edl_id, args.summary);
    });
}

EditDecisionList restore_list(AppContext& context, const EdlRestoreArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        auto edl = with_heard(transaction, store::history_version<EditDecisionList>(
                                               transaction, HISTORY, args.edl_id, args.version));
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
