#include "brand/kit/storage.h"

#include "core/process/tools.h"
#include "core/text.h"
#include "core/time.h"
#include "core/uploads.h"
#include "domain/merge.h"
#include "domain/profiles.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"

#include <fmt/format.h>

namespace vellamor::brand
{

namespace
{

const std::string_view VERSIONS = to_text(EntityKind::BRAND_KIT);

struct KitRow {
    std::string data;
    std::int64_t revision = 0;
    std::optional<std::uint32_t> undo_cursor;
    std::string updated_at;
};
RECORD(KitRow, data, revision, undo_cursor, updated_at)

// The version that is in force, while one undo follows the other.
std::uint32_t applied_version(Queries& database, const std::string& identity_id, const StoredKit& stored)
{
    if (stored.undo_cursor)
        return *stored.undo_cursor;
    const auto newest = store::newest_version(database, VERSIONS, identity_id);
    return newest ? newest->version : 0;
}

struct NewState {
    BrandKit kit;
    std::string summary;
    std::optional<std::uint32_t> undo_cursor = {};
};

void store_kit(Transaction& transaction, const std::string& identity_id, const NewState& state)
{
    constexpr std::size_t LONGEST_SUMMARY = 140;
    const std::string data = to_json(state.kit);
    const std::string now = now_rfc3339();
    transaction.execute("INSERT INTO brand_kits (identity_id, revision, data, undo_cursor, created_at, "
                        "updated_at) VALUES (?1, 1, ?2, ?3, ?4, ?4) ON CONFLICT (identity_id) DO UPDATE SET "
                        "revision = revision + 1, data = excluded.data, undo_cursor = excluded.undo_cursor, "
                        "updated_at = excluded.updated_at",
                        identity_id, data, state.undo_cursor, now);
    store::keep_version(transaction, EntityKind::BRAND_KIT, identity_id,
                        text::first_characters(text::trim(state.summary), LONGEST_SUMMARY), data);
}

// Only to be called in one's turn.
BrandState apply(AppContext& context, NewState state)
{
    state.kit = checked(std::move(state.kit));
    const KitFonts fonts = fonts_of(context, state.kit.typography);
    KitLogo logo(context, state.kit, fonts);
    logo.write_files();
    context.database.write([&](Transaction& transaction) {
        const BrandProfile before = profiles::current(transaction);
        const std::string id = before.identity_id;
        // The look that the author had before he came here can be had back too.
        if (!store::newest_version(transaction, VERSIONS, id))
            store::keep_version(transaction, EntityKind::BRAND_KIT, id,
                                "Identidad visual anterior (de Perfil)", to_json(kit_of(before)));
        logo.enter(transaction);
        profiles::update(context, transaction, [&](BrandProfile& profile) {
            profile.visual = look_of(state.kit, fonts, logo.chosen(), profile.visual.asset_licenses);
        });
        store_kit(transaction, id, state);
        transaction.after_commit(
            [&context, id] { entity_changed(context.events, EntityKind::BRAND_KIT, id); });
    });
    logo.put_in_place();
    return brand_state(context);
}

// The version that somebody takes back may have a font that was removed since. All else comes back.
BrandState apply_older(AppContext& context, NewState state)
{
    std::vector<std::string> missing;
    for (FontChoice* choice : {&state.kit.typography.heading, &state.kit.typography.body})
        if (const auto name = missing_font(context, *choice)) {
            if (std::ranges::find(missing, *name) == missing.end())
                missing.push_back(*name);
            *choice = BuiltinFont{FontFamily::PLEX_SANS};
        }
    BrandState applied = apply(context, std::move(state));
    applied.missing_fonts = std::move(missing);
    return applied;
}

bool differs(AppContext& context, const BrandKit& kit, const BrandProfile& profile)
{
    try {
        const KitFonts fonts = fonts_of(context, kit.typography);
        const KitLogo logo(context, kit, fonts);
        return looks_different(look_of(kit, fonts, logo.chosen(), {}), profile.visual);
    } catch (const AppError&) {
        // A save would say what is missing.
        return false;
    }
}

}

std::optional<StoredKit> stored_kit(Queries& database, const std::string& identity_id)
{
    const auto row = database.query_first<KitRow>(
        "SELECT data, revision, undo_cursor, updated_at FROM brand_kits WHERE identity_id = ?", identity_id);
    if (!row)
        return std::nullopt;
    try {
        return StoredKit{from_json<BrandKit>(row->data), row->revision, row->undo_cursor, row->updated_at};
    } catch (const JsonError& failure) {
        throw AppError(ErrorCode::INTEGRITY, "La marca guardada no se puede leer.")
            .with_detail(failure.what())
            .with_recovery("Restaura una versión anterior desde el historial de la marca.");
    }
}

BrandState brand_state(AppContext& context)
{
    BrandProfile profile;
    std::optional<StoredKit> stored;
    BrandState state = context.database.write([&](Transaction& transaction) {
        profile = profiles::current(transaction);
        const std::string& id = profile.identity_id;
        stored = stored_kit(transaction, id);
        return BrandState{.can_undo = stored && applied_version(transaction, id, *stored) > 1,
                          .fonts = list_fonts(transaction),
                          .logos = list_logos(transaction, profile.visual.logo_asset_id)};
    });
    state.kit = stored ? stored->kit : kit_of(profile);
    state.saved = stored.has_value();
    if (stored) {
        state.revision = stored->revision;
        state.updated_at = stored->updated_at;
        state.profile_differs = differs(context, stored->kit, profile);
    }
    state.name_consent = profile.name_image_consent;
    state.pairs = font_pairings();
    state.exact_frame_available = find_tool("ffmpeg").has_value();
    state.registry_notice = REGISTRY_NOTICE;
    state.max_chunk_bytes = MOST_CHUNK_BYTES;
    return state;
}

BrandState save(AppContext& context, BrandChanges& changes, const SaveArgs& args)
{
    const WriterQueue::Turn turn(changes.queue);
    const auto stored = stored_kit(context, projects::current_identity(context).id);
    return apply(context,
                 {.kit = stored && args.before ? join_changes(*args.before, args.kit, stored->kit) : args.kit,
                  .summary = args.summary.value_or("Marca guardada")});
}

BrandState undo(AppContext& context, BrandChanges& changes)
{
    const WriterQueue::Turn turn(changes.queue);
    const std::string id = projects::current_identity(context).id;
    const auto stored = stored_kit(context, id);
    const std::uint32_t applied = stored ? applied_version(context, id, *stored) : 0;
    if (applied < 2)
        throw AppError::invalid_input("No hay ningún guardado que deshacer.")
            .with_recovery("El historial de la marca empieza con el primer guardado.");
    const std::uint32_t target = applied - 1;
    return apply_older(context, {.kit = store::history_version<BrandKit>(context, VERSIONS, id, target),
                                 .summary = fmt::format("Deshacer: vuelve a la versión {}", target),
                                 .undo_cursor = target});
}

// Needs nothing of the kit that is stored now, which may be damaged.
BrandState restore(AppContext& context, BrandChanges& changes, const VersionArg& args)
{
    const WriterQueue::Turn turn(changes.queue);
    const std::string id = projects::current_identity(context).id;
    return apply_older(context, {.kit = store::history_version<BrandKit>(context, VERSIONS, id, args.version),
                                 .summary = fmt::format("Restaurada la versión {}", args.version)});
}

std::vector<store::HistoryEntry> history(AppContext& context)
{
    return store::history(context, VERSIONS, projects::current_identity(context).id);
}

}
