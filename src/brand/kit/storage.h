#pragma once

#include "brand/logos/logos.h"
#include "core/store/history.h"

namespace vellamor::brand
{

// One after the other changes the brand, its fonts and its logos: each is files and rows that belong
// together.
struct BrandChanges {
    WriterQueue queue;
};

// What the author has saved. Nothing until he has; fails when it can't be read any more.
struct StoredKit {
    BrandKit kit;
    std::int64_t revision = 0;
    std::optional<std::uint32_t> undo_cursor;
    std::string updated_at;
};

std::optional<StoredKit> stored_kit(Queries& database, const std::string& identity_id);

struct BrandState {
    BrandKit kit;
    bool saved = false;
    std::int64_t revision = 0;
    std::optional<std::string> updated_at;
    // The profile was given another look since.
    bool profile_differs = false;
    bool name_consent = false;
    bool can_undo = false;
    std::vector<ImportedFont> fonts;
    std::vector<LogoAsset> logos;
    std::vector<FontPairing> pairs;
    bool exact_frame_available = false;
    std::string registry_notice;
    std::uint32_t max_chunk_bytes = 0;
    // Of an older version that has just come back: fonts that were removed since. Others stand in their
    // place.
    std::vector<std::string> missing_fonts;
};
RECORD(BrandState, kit, saved, revision, updated_at, profile_differs, name_consent, can_undo, fonts, logos,
       pairs, exact_frame_available, registry_notice, max_chunk_bytes, missing_fonts)

inline constexpr std::string_view REGISTRY_NOTICE =
    "Vellamor no comprueba si el nombre o el logotipo se parecen a una marca registrada ni su disponibilidad "
    "registral. Antes de un uso comercial, consulta la OEPM y la EUIPO o a un agente de propiedad "
    "industrial.";

BrandState brand_state(AppContext& context);

struct SaveArgs {
    BrandKit kit;
    std::optional<std::string> summary;
    // As it was when the author began to change it: what others have changed since stays.
    std::optional<BrandKit> before;
};
RECORD(SaveArgs, kit, summary, before)

struct VersionArg {
    std::uint32_t version = 0;
};
RECORD(VersionArg, version)

// These give the profile the look of the kit, and keep each state as a version.
BrandState save(AppContext& context, BrandChanges& changes, const SaveArgs& args);
BrandState undo(AppContext& context, BrandChanges& changes);
BrandState restore(AppContext& context, BrandChanges& changes, const VersionArg& args);
std::vector<store::HistoryEntry> history(AppContext& context);

}
