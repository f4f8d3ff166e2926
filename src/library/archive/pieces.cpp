#include "library/archive/pieces.h"

#include "core/id.h"
#include "core/store/history.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/pieces.h"
#include "domain/projects.h"
#include "domain/records/edls.h"
#include "domain/scripts.h"
#include "library/archive/moving.h"

namespace vellamor::library
{

namespace
{

std::string checked_title(std::string_view typed)
{
    const std::string_view title = text::trim(typed);
    if (title.empty())
        throw AppError::invalid_input("La pieza necesita un título.");
    return std::string(title);
}

std::optional<std::string> planned_day(const std::string& typed)
{
    return typed.empty() ? std::nullopt : std::optional(pieces::normalize_date(typed));
}

ContentPiece save(AppContext& context, Transaction& transaction, const ContentPiece& piece,
                  std::string_view summary)
{
    store::save(context, transaction, piece);
    store::keep_version<ContentPiece>(transaction, piece.id, summary);
    return store::get<ContentPiece>(transaction, piece.id);
}

std::vector<std::string> changed_tags(const ContentPiece& piece, const std::vector<std::string>& typed)
{
    auto tags = pieces::without_archive_mark(pieces::clean_tags(typed));
    std::ranges::copy_if(piece.tags, std::back_inserter(tags), pieces::is_archive_mark);
    return tags;
}

// The text and the settings of a publication are its own: a change of the copy's must not change the
// original.
void copy_publication(AppContext& context, Transaction& transaction, const std::string& original,
                      ContentPiece& copy)
{
    if (!copy.script_id || !transaction.query_first<std::string>(
                               "SELECT piece_id FROM publication_meta WHERE piece_id = ?", original))
        return;
    const TextOrigin origin = {.script_id = copy.script_id};
    Script text = scripts::copy_of(store::get<Script>(transaction, *copy.script_id));
    text.title = copy.title;
    copy.script_id = scripts::add(context, transaction, std::move(text), "Creación (duplicado)", origin).id;
    transaction.execute(
        "INSERT INTO publication_meta (piece_id, script_id, platform, length_goal, origin_kind, origin_id, "
        "origin_label, brief, variant_axis, include_references, include_coi, number_units, created_at, "
        "updated_at) SELECT ?1, ?2, platform, length_goal, origin_kind, origin_id, origin_label, brief, "
        "variant_axis, include_references, include_coi, number_units, ?3, ?3 FROM publication_meta WHERE "
        "piece_id = ?4",
        copy.id, copy.script_id, now_rfc3339(), original);
    transaction.execute(
        "INSERT INTO publication_script_states (piece_id, sentences) SELECT ?, sentences FROM "
        "publication_script_states WHERE piece_id = ?",
        copy.id, original);
}

// Without one of its own the copy could be neither edited nor exported.
void add_edit_list(AppContext& context, Transaction& transaction, EditDecisionList edl,
                   const ContentPiece& piece)
{
    edl.id = piece.edl_id.value();
    edl.piece_id = piece.id;
    edl.title = piece.title;
    edl.revision = 1;
    edl.created_at = edl.updated_at = now_rfc3339();
    store::save(context, transaction, edl);
    store::keep_version<EditDecisionList>(transaction, edl.id, "Creación (duplicada)");
}

}

ContentPiece create_piece(AppContext& context, const PieceCreateArgs& args)
{
    const std::string title = checked_title(args.title);
    return context.database.write([&](Transaction& transaction) {
        const ContentPiece piece = {
            .id = new_id(),
            .project_id = projects::get(transaction, args.project_id).id,
            .kind = args.kind,
            .title = title,
            .status = args.session_id  ? WorkflowStatus::RECORDED
                      : args.script_id ? WorkflowStatus::SCRIPT
                                       : WorkflowStatus::PROPOSAL,
            .script_id = args.script_id,
            .session_id = args.session_id,
            .audience = args.audience,
            .scheduled_for = planned_day(args.scheduled_for.value_or("")),
            .tags = pieces::without_archive_mark(pieces::clean_tags(args.tags)),
        };
        return save(context, transaction, piece, "Pieza creada");
    });
}

ContentPiece update_piece(AppContext& context, const PieceUpdateArgs& args)
{
    const PiecePatch& patch = args.patch;
    const FinishMove finish_move =
        patch.project_id ? move_decks(context, args.id, projects::get(context, *patch.project_id).id)
                         : FinishMove();
    return context.database.write([&](Transaction& transaction) {
        ContentPiece piece = store::get<ContentPiece>(transaction, args.id);
        std::vector<std::string_view> changes;
        if (patch.title) {
            piece.title = checked_title(*patch.title);
            pieces::rename_edit_lists(context, transaction, piece);
            changes.push_back("título");
        }
        if (patch.status && *patch.status != piece.status) {
            pieces::set_status(piece, *patch.status);
            changes.push_back("estado");
        }
        if (patch.scheduled_for) {
            piece.scheduled_for = planned_day(*patch.scheduled_for);
            changes.push_back("fecha");
        }
        if (patch.tags) {
            piece.tags = changed_tags(piece, *patch.tags);
            changes.push_back("etiquetas");
        }
        if (patch.audience) {
            piece.audience = patch.audience;
            changes.push_back("audiencia");
        }
        if (patch.project_id) {
            move_piece(context, transaction, piece, projects::get(transaction, *patch.project_id).id);
            finish_move(transaction);
            changes.push_back("proyecto");
        }
        return save(context, transaction, piece, "Cambios: " + text::join(changes, ", "));
    });
}

ContentPiece duplicate_piece(AppContext& context, const IdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        const auto original = store::get<ContentPiece>(transaction, args.id);
        ContentPiece copy = original;
        copy.id = new_id();
        copy.title += " (copia)";
        copy.status = std::min(original.status, WorkflowStatus::REVIEW);
        copy.review_status = ReviewStatus::NO_EVALUADO;
        copy.scheduled_for.reset();
        copy.tags = pieces::without_archive_mark(std::move(copy.tags));
        copy.created_at.clear();
        copy_publication(context, transaction, original.id, copy);
        const auto edl = original.edl_id ? store::find<EditDecisionList>(transaction, *original.edl_id)
                                         : std::optional<EditDecisionList>();
        copy.edl_id = edl ? std::optional(new_id()) : std::nullopt;
        copy = save(context, transaction, copy, fmt::format("Duplicada de «{}»", original.title));
        if (edl)
            add_edit_list(context, transaction, *edl, copy);
        return copy;
    });
}

Script duplicate_script(AppContext& context, const IdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        const auto original = store::get<Script>(transaction, args.id);
        Script copy = scripts::copy_of(original);
        copy.title += " (copia)";
        copy.variant_of.reset();
        return scripts::add(context, transaction, std::move(copy),
                            fmt::format("Duplicado de «{}»", original.title), {.script_id = original.id});
    });
}

}
