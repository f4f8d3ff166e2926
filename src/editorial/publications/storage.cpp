/*
 * Loads and stores a publication, which is made of a piece, its script and a row of settings.
 * open_publication is the way in for changes: it checks the piece and creates missing settings,
 * giving a copied piece its own script where needed. find_publication only reads and fills gaps in
 * memory. After a change to the piece, store_piece comes first and store_alignment brings the
 * script into line. view puts the three parts together for display.
 */
#include "editorial/publications/storage.h"

#include "core/store/history.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/scripts.h"
#include "editorial/publications/platforms.h"
#include "editorial/publications/units.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

ScriptStatus script_status(WorkflowStatus status)
{
    // A text in review is still a DRAFT as a script, and an exported one counts as APPROVED.
    switch (status) {
    case WorkflowStatus::APPROVED:
    case WorkflowStatus::EXPORTED:
        return ScriptStatus::APPROVED;
    case WorkflowStatus::ARCHIVED:
        return ScriptStatus::ARCHIVED;
    default:
        return ScriptStatus::DRAFT;
    }
}

// What stands beside the text where scripts are written, and has no place among the units.
std::string notes_of(const Script& script)
{
    std::vector<std::string_view> notes;
    const auto add = [&](std::string_view note) {
        if (const auto words = text::trim(note); !words.empty())
            notes.push_back(words);
    };
    // Goes scene by scene, with the note blocks before the scene's own notes. Blank ones are
    // skipped, so the joined text has no empty paragraphs.
    for (const Scene& scene : script.scenes) {
        for (const ScriptBlock& block : scene.blocks)
            if (block.kind == ScriptBlockKind::NOTE)
                add(block.text);
        add(scene.notes);
    }
    return text::join(notes, "\n\n");
}

// A copy that was made of the piece alone gets a text of its own, with the settings of the original.
std::optional<PublicationMeta> part_from_original(AppContext& context, Transaction& transaction,
                                                  StoredPublication& copy)
{
    // open_publication calls this for a piece without settings of its own, so a row found here
    // belongs to another piece that uses the same script. Without one, the script isn't shared and
    // first_meta applies.
    const auto owner = transaction.query_first<std::string>(
        "SELECT piece_id FROM publication_meta WHERE script_id = ?", copy.script.id);
    if (!owner)
        return std::nullopt;
    // The new script has to exist before the piece points to it, and the piece is stored at once.
    // Otherwise edits to the copy would end up in the text of the original.
    copy.script = scripts::add(context, transaction, scripts::copy_of(copy.script), "Creación (duplicado)",
                               {.script_id = copy.script.id});
    copy.piece.script_id = copy.script.id;
    store_piece(context, transaction, copy.piece);
    PublicationMeta meta = *find_meta(transaction, *owner);
    // The deck stays with the original. Clearing created_at makes store_meta set the time of the
    // copy, and the caller replaces the piece and script ids.
    meta.deck_id.reset();
    meta.created_at.clear();
    return meta;
}

PublicationMeta first_meta(const StoredPublication& publication)
{
    PublicationMeta meta{.platform = std::string(kind_platforms(publication.piece.kind).front()),
                         .brief = notes_of(publication.script)};
    if (publication.piece.session_id) {
        meta.origin_kind = PublicationOriginKind::TRANSCRIPT;
        meta.origin_label = "Derivada de una sesión grabada (Ziz Udir)";
    }
    return meta;
}

}

// Values outside the lists are replaced within the query: a length_goal of 'MEDIUM' would read as
// 'LONG', and an unlisted variant_axis as NULL. A value that is added to one of these enums must
// be added to its list here as well, or it is stored but reads back as the default.
std::optional<PublicationMeta> find_meta(Queries& database, const std::string& piece_id)
{
    // What nobody knows any more reads as the usual.
    return database.query_first<PublicationMeta>(
        "SELECT iif(length_goal IN ('SHORT', 'LONG'), length_goal, 'LONG') AS length_goal, "
        "iif(origin_kind IN ('BLANK', 'SOURCE', 'IDEA', 'SCRIPT', 'TRANSCRIPT', 'VARIANT'), origin_kind, "
        "'BLANK') AS origin_kind, iif(variant_axis IN ('AUDIENCE', 'PLATFORM'), variant_axis, NULL) AS "
        "variant_axis, * FROM publication_meta WHERE piece_id = ?",
        piece_id);
}

// Gives nothing where open_publication would throw, and writes nothing. A piece without stored
// settings gets bare ones with the first platform of its kind, so a copy that hasn't been opened
// yet still shows the script it shares.
std::optional<StoredPublication> find_publication(Queries& database, const std::string& piece_id)
{
    const auto piece = store::find<ContentPiece>(database, piece_id);
    const auto script = piece && is_publication(piece->kind) && piece->script_id
                            ? store::find<Script>(database, *piece->script_id)
                            : std::nullopt;
    if (!script)
        return std::nullopt;
    const PublicationMeta bare = {.piece_id = piece_id,
                                  .script_id = script->id,
                                  .platform = std::string(kind_platforms(piece->kind).front())};
    return StoredPublication{*piece, *script, find_meta(database, piece_id).value_or(bare)};
}

// May write even when the caller just wants to read: the first opening of a piece without settings
// stores them, and may also store a new script and piece. Later calls find the row and return
// early.
StoredPublication open_publication(AppContext& context, Transaction& transaction, const std::string& piece_id)
{
    StoredPublication publication{.piece = store::get<ContentPiece>(transaction, piece_id)};
    ContentPiece& piece = publication.piece;
    if (!is_publication(piece.kind))
        throw AppError::invalid_input("Esta pieza no es una publicación de texto.")
            .with_recovery("Ábrela desde Archivo: los vídeos se editan en Montaje y los guiones en el "
                           "Escritorio.");
    if (!piece.script_id)
        throw AppError(ErrorCode::INTEGRITY, "Esta publicación no tiene texto asociado.")
            .with_recovery("Crea una publicación nueva; la pieza original no se ha modificado.");
    publication.script = store::get<Script>(transaction, *piece.script_id);
    if (auto meta = find_meta(transaction, piece_id)) {
        publication.meta = *std::move(meta);
        return publication;
    }
    auto meta = part_from_original(context, transaction, publication);
    // The ids are set after this choice because part_from_original may have given the piece
    // another script; piece refers to the publication's own piece and so already has the new id.
    publication.meta = meta ? *std::move(meta) : first_meta(publication);
    publication.meta.piece_id = piece_id;
    publication.meta.script_id = *piece.script_id;
    store_meta(transaction, publication.meta);
    return publication;
}

// Changes the piece in memory only, so the caller has to store it. Drafts and archived pieces keep
// their status.
void reopen_review(ContentPiece& piece)
{
    if (piece.status == WorkflowStatus::APPROVED || piece.status == WorkflowStatus::EXPORTED)
        piece.status = WorkflowStatus::REVIEW;
}

void require_editable(const ContentPiece& piece)
{
    if (piece.status == WorkflowStatus::ARCHIVED)
        throw AppError::conflict("La publicación está archivada.")
            .with_recovery("Restáurala desde la lista (filtro «Archivadas») para volver a editarla.");
}

// The piece leads and the script follows. An audience the piece doesn't have leaves the script's
// own in place.
void align_script(StoredPublication& publication)
{
    const ContentPiece& piece = publication.piece;
    Script& script = publication.script;
    script.title = piece.title;
    script.kind = piece.kind;
    script.project_id = piece.project_id;
    script.audience = piece.audience.value_or(script.audience);
    script.status = script_status(piece.status);
}

void store_alignment(AppContext& context, Transaction& transaction, StoredPublication& publication)
{
    // Comparing the JSON before and after avoids a save without a difference. Such a save would
    // renew updated_at, by which texts_behind_scripts picks its candidates.
    const std::string last = to_json(publication.script);
    align_script(publication);
    if (to_json(publication.script) == last)
        return;
    // This must see the old updated_at, so it comes before the new time is set, and the text is
    // kept before the save goes over it.
    if (scripts::has_stood(publication.script.updated_at))
        scripts::keep_text(transaction, publication.script.id, "Autoguardado");
    publication.script.updated_at = now_rfc3339();
    store::save(context, transaction, publication.script);
}

void store_piece(AppContext& context, Transaction& transaction, ContentPiece& piece, std::string_view summary)
{
    store::save(context, transaction, piece);
    // The piece is read back so that the caller goes on with what is stored. An empty summary
    // saves without keeping a version.
    piece = store::get<ContentPiece>(transaction, piece.id);
    if (!summary.empty())
        store::keep_version<ContentPiece>(transaction, piece.id, summary);
}

void store_meta(Transaction& transaction, PublicationMeta& meta)
{
    // Signatures may hold as long as it is older than they are.
    if (const auto stored = find_meta(transaction, meta.piece_id)) {
        // The stored time is taken over before comparing, so that a difference in updated_at alone
        // doesn't count as a change. If all else is equal, nothing is written and the old time
        // stands.
        meta.updated_at = stored->updated_at;
        if (to_json(meta) == to_json(*stored))
            return;
    }
    meta.updated_at = now_rfc3339();
    // Set once and kept afterwards, since sentences_then uses it to find the script version a text
    // was made from.
    if (meta.created_at.empty())
        meta.created_at = meta.updated_at;
    transaction.insert_or_update("publication_meta", meta, "piece_id");
}

Units units_of(const StoredPublication& publication)
{
    return read_units(publication.piece.kind, publication.script);
}

PublicationRules rules_of(Queries& database, const StoredPublication& publication)
{
    return publication_rules(publication.piece.kind, publication.meta.platform, platform_specs(database));
}

Publication view(Queries& database, const StoredPublication& publication)
{
    const auto& [piece, script, meta] = publication;
    return {.piece = piece,
            .script_id = script.id,
            .line_id = script.line_id,
            .audience = piece.audience.value_or(script.audience),
            .length_goal = meta.length_goal,
            .origin = {meta.origin_kind, meta.origin_id, meta.origin_label},
            .brief = meta.brief,
            .variant_axis = meta.variant_axis,
            .include_references = meta.include_references,
            .include_coi = meta.include_coi,
            .number_units = meta.number_units,
            .deck_id = meta.deck_id,
            .units = units_of(publication),
            .rules = rules_of(database, publication),
            .word_count = script.word_count,
            .version = script.version};
}

Publication get_publication(AppContext& context, const std::string& piece_id)
{
    // A write transaction although it looks like a read, because open_publication may have to
    // store the settings first.
    return context.database.write([&](Transaction& transaction) {
        return view(transaction, open_publication(context, transaction, piece_id));
    });
}

// Runs of white space become one space before counting. With a limit of 10, "uno dos tres cuatro"
// is cut to its first 9 characters and gives "uno dos t…", 10 in all; with 9 the trailing space is
// trimmed and "uno dos…" remains. The limit must be at least 1, as one character is taken off for
// the ellipsis.
std::string clipped(std::string_view text, std::size_t most_characters)
{
    const std::string joined = text::join(text::split_white_space(text), " ");
    if (text::length(joined) <= most_characters)
        return joined;
    return fmt::format("{}…", text::trim(text::first_characters(joined, most_characters - 1)));
}

}
