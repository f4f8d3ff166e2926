#pragma once

#include "brand/fonts/inspection.h"
#include "core/context.h"
#include "domain/records/brand_kit.h"

namespace vellamor::brand
{

struct FontUsage {
    // For texts of the brand at all.
    bool selectable = false;
    bool pdf = false;
    bool video = false;
    std::vector<std::string> notes;
};
RECORD(FontUsage, selectable, pdf, video, notes)

struct ImportedFont {
    std::string id;
    // By which subtitle scripts name it.
    std::string family;
    std::string style;
    std::string display_name;
    std::uint16_t weight = 400;
    bool italic = false;
    FontFormat format{};
    std::string path;
    std::string sha256;
    std::int64_t size_bytes = 0;
    std::string original_name;
    std::string license;
    std::optional<std::string> source_url;
    FontEmbedding embedding{};
    bool subsetting = true;
    FontUsage usage;
    // Whether its file is still there.
    bool present = false;
    std::string created_at;
};
RECORD(ImportedFont, id, family, style, display_name, weight, italic, format, path, sha256, size_bytes,
       original_name, license, source_url, embedding, subsetting, usage, present, created_at)

struct FontPairing {
    std::string id;
    std::string label;
    std::string description;
    FontFamily heading{};
    FontFamily body{};
};
RECORD(FontPairing, id, label, description, heading, body)

const std::vector<FontPairing>& font_pairings();
FontUsage font_usage(FontFormat format, FontEmbedding embedding, std::string_view missing_glyphs);

std::vector<ImportedFont> list_fonts(Queries& database);
std::optional<ImportedFont> find_font(Queries& database, std::string_view column, const std::string& value);
// Fails when there is none with the id.
ImportedFont get_font(Queries& database, const std::string& id);

struct ResolvedFont {
    std::string family;
    std::optional<FontFamily> builtin;
    std::optional<std::string> path;
    bool pdf = true;
    bool subset = true;
};
RECORD(ResolvedFont, family, builtin, path, pdf, subset)

// A font as it is written in now.
struct UsedFont {
    ResolvedFont shown;
    std::string contents;
    // Of an imported one.
    std::optional<AssetLicense> license;
};

struct KitFonts {
    UsedFont heading;
    UsedFont body;
};

// Fails when one of them can't be used any more.
KitFonts fonts_of(AppContext& context, const Typography& typography);
// What it was called, if the chosen font was removed or has lost its file.
std::optional<std::string> missing_font(Queries& database, const FontChoice& choice);
void remember_removed_font(Transaction& transaction, const ImportedFont& font);

bool uses(const Typography& typography, const std::string& font_id);

}
