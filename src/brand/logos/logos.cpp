#include "brand/logos/logos.h"

#include "core/hash.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/assets.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <set>

namespace vellamor::brand
{

namespace
{

constexpr std::string_view GENERATED = "GENERATED";

struct LogoRow {
    std::string id;
    std::string format;
    std::string path;
    std::string sha256;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::string original_name;
    std::string license;
    std::optional<std::string> source_url;
    std::string notes;
};
RECORD(LogoRow, id, format, path, sha256, width, height, original_name, license, source_url, notes)

bool is_file(const std::string& path)
{
    std::error_code unreachable;
    return std::filesystem::is_regular_file(path, unreachable);
}

std::vector<std::string> read_notes(const std::string& text)
{
    try {
        return from_json<std::vector<std::string>>(text);
    } catch (const std::exception&) {
        return {};
    }
}

LogoAsset to_logo(LogoRow row)
{
    return {.asset_id = std::move(row.id),
            .format = std::move(row.format),
            .path = row.path,
            .sha256 = std::move(row.sha256),
            .width = row.width,
            .height = row.height,
            .original_name = std::move(row.original_name),
            .license = std::move(row.license),
            .source_url = std::move(row.source_url),
            .notes = read_notes(row.notes),
            .present = is_file(row.path)};
}

std::string format_of(std::string_view mime)
{
    if (mime == "image/svg+xml")
        return "SVG";
    if (mime == "image/jpeg")
        return "JPEG";
    return mime == "image/webp" ? "WEBP" : "PNG";
}

LogoAsset of_profile(const Asset& asset)
{
    return {.asset_id = asset.id,
            .format = format_of(asset.mime.value_or("")),
            .path = asset.path,
            .sha256 = asset.sha256.value_or(""),
            .width = static_cast<std::uint32_t>(asset.width.value_or(0)),
            .height = static_cast<std::uint32_t>(asset.height.value_or(0)),
            .original_name = std::filesystem::path(asset.path).filename(),
            .license = asset.license.value_or(""),
            .notes = {"Importado desde Perfil."},
            .present = is_file(asset.path)};
}

std::optional<LogoAsset> find_own_logo(Queries& database, const std::string& id)
{
    auto row = database.query_first<LogoRow>("SELECT * FROM brand_logos WHERE id = ?", id);
    return row ? std::optional(to_logo(*std::move(row))) : std::nullopt;
}

std::uint32_t whole(double size)
{
    return static_cast<std::uint32_t>(std::clamp(std::round(size), 0.0, 4294967295.0));
}

}

std::optional<LogoAsset> find_logo(Queries& database, const std::string& id)
{
    if (auto logo = find_own_logo(database, id))
        return logo;
    const auto asset = store::find<Asset>(database, id);
    return asset ? std::optional(of_profile(*asset)) : std::nullopt;
}

std::vector<LogoAsset> list_logos(Queries& database, const std::optional<std::string>& of_profile)
{
    std::vector<LogoAsset> logos;
    for (LogoRow& row : database.query<LogoRow>(
             "SELECT * FROM brand_logos WHERE origin = 'IMPORTED' ORDER BY created_at DESC, id"))
        logos.push_back(to_logo(std::move(row)));
    if (of_profile && !find_own_logo(database, *of_profile))
        if (auto logo = find_logo(database, *of_profile))
            logos.push_back(*std::move(logo));
    return logos;
}

void enter_logo(AppContext& context, Transaction& transaction, const NewLogo& logo)
{
    const std::string now = now_rfc3339();
    store::save(context, transaction,
                Asset{.id = logo.id,
                      .class_ = logo.origin == GENERATED ? AssetClass::DERIVED : AssetClass::IMPORTED,
                      .kind = AssetKind::IMAGE,
                      .path = logo.path,
                      .size_bytes = static_cast<std::int64_t>(logo.size_bytes),
                      .sha256 = logo.sha256,
                      .mime = logo.format == "SVG" ? "image/svg+xml" : "image/png",
                      .width = logo.width,
                      .height = logo.height,
                      .license = logo.license,
                      .created_at = now});
    transaction.execute("INSERT INTO brand_logos (id, origin, format, path, sha256, width, height, "
                        "original_name, license, source_url, notes, created_at) "
                        "VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT (id) DO NOTHING",
                        logo.id, logo.origin, logo.format, logo.path.string(), logo.sha256, logo.width,
                        logo.height, logo.original_name, logo.license, logo.source_url, logo.notes, now);
}

KitLogo::KitLogo(AppContext& context, const BrandKit& kit, const KitFonts& fonts) : context(context)
{
    if (const auto* imported = std::get_if<ImportedLogo>(&kit.logo))
        use_imported(imported->asset_id);
    const auto* generated = std::get_if<GeneratedLogo>(&kit.logo);
    if (!generated)
        return;
    const std::string license = "Diseño propio generado en Vellamor a partir de tus iniciales; no se ha "
                                "comprobado su disponibilidad registral";
    drawing = draw_logo(kit, generated->design, fonts);
    for (const LogoVariant& variant : drawing->variants) {
        const std::string hash = sha256(variant.svg);
        // Two variants may be alike, and an author may import the very same drawing.
        const std::string id = id_of(sha256(fmt::format("{} {}", logo_name(variant.variant), hash)));
        drawn.emplace_back(
            NewLogo{.id = id,
                    .origin = GENERATED,
                    .format = "SVG",
                    .path = logos_folder(context) / fmt::format("{}.{}.svg", id, logo_name(variant.variant)),
                    .sha256 = hash,
                    .size_bytes = variant.svg.size(),
                    .width = whole(variant.width),
                    .height = whole(variant.height),
                    .original_name = "monograma generado",
                    .license = license},
            variant.svg);
    }
    logo = {.asset_id = drawn.front().first.id,
            .license =
                AssetLicense{.resource = "Logotipo (monograma generado en Vellamor)", .license = license}};
}

void KitLogo::use_imported(const std::string& id)
{
    const auto found = find_logo(context, id);
    if (!found || !found->present)
        throw AppError(ErrorCode::NOT_FOUND, "El logotipo importado ya no está disponible.")
            .with_recovery("Vuelve a importarlo o genera un monograma.");
    if (text::trim(found->license).empty())
        throw AppError::invalid_input("El logotipo importado no tiene licencia declarada.")
            .with_recovery("Vuelve a importarlo indicando la licencia o la titularidad.");
    logo = {.asset_id = id,
            .license = AssetLicense{.resource = fmt::format("Logotipo ({})", found->original_name),
                                    .license = found->license,
                                    .source_url = found->source_url}};
}

void KitLogo::write_files()
{
    for (const auto& [file, svg] : drawn)
        if (!is_file(file.path))
            arriving.emplace_back(context, file.path, svg);
}

void KitLogo::enter(Transaction& transaction)
{
    std::set<std::string> wanted;
    for (const auto& [file, svg] : drawn) {
        enter_logo(context, transaction, file);
        wanted.insert(file.id);
    }
    for (const LogoRow& old :
         transaction.query<LogoRow>("SELECT * FROM brand_logos WHERE origin = ?", GENERATED)) {
        if (wanted.contains(old.id))
            continue;
        transaction.execute("DELETE FROM brand_logos WHERE id = ?", old.id);
        store::remove<Asset>(context, transaction, old.id);
        replaced.push_back(old.path);
    }
}

void KitLogo::put_in_place()
{
    for (ArrivingFile& file : arriving)
        file.put_in_place();
    std::error_code ignored;
    for (const std::string& path : replaced)
        std::filesystem::remove(context.folders.authorize_path(path), ignored);
}

}
