#include "brand/logos/logos.h"

#include "core/files.h"
#include "core/hash.h"
#include "core/store/store.h"
#include "core/svg.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/assets.h"

#include <fmt/format.h>
#include <pugixml.hpp>

#include <algorithm>
#include <cmath>
#include <set>

namespace vellamor::brand
{

namespace
{

constexpr std::string_view GENERATED = "GENERATED";

bool is_file(const std::string& path)
{
    std::error_code unreachable;
    return std::filesystem::is_regular_file(path, unreachable);
}

void look_for_file(LogoAsset& logo)
{
    if (!is_file(logo.path)) {
        logo.problem = "El archivo ya no está en disco.";
        return;
    }
    // Older versions imported drawings that this one refuses.
    try {
        if (const auto drawing = logo.format == "SVG" ? read_svg(read_file(logo.path)) : nullptr)
            require_drawable(*drawing);
        logo.present = true;
    } catch (const AppError& failure) {
        logo.problem = failure.message;
    }
}

std::vector<LogoAsset> read_logos(Queries& database, std::string_view condition, std::string_view value)
{
    auto logos = database.query<LogoAsset>(
        fmt::format("SELECT id AS asset_id, format, path, sha256, width, height, original_name, license, "
                    "source_url, iif(json_valid(notes), notes, '[]') AS notes, 0 AS present, NULL AS problem "
                    "FROM brand_logos WHERE {}",
                    condition),
        value);
    for (LogoAsset& logo : logos)
        look_for_file(logo);
    return logos;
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
    LogoAsset logo = {.asset_id = asset.id,
                      .format = format_of(asset.mime.value_or("")),
                      .path = asset.path,
                      .sha256 = asset.sha256.value_or(""),
                      .width = static_cast<std::uint32_t>(asset.width.value_or(0)),
                      .height = static_cast<std::uint32_t>(asset.height.value_or(0)),
                      .original_name = std::filesystem::path(asset.path).filename(),
                      .license = asset.license.value_or(""),
                      .notes = {"Importado desde Perfil."}};
    look_for_file(logo);
    return logo;
}

std::uint32_t whole(double size)
{
    return static_cast<std::uint32_t>(std::clamp(std::round(size), 0.0, 4294967295.0));
}

}

std::optional<LogoAsset> find_logo(Queries& database, const std::string& id)
{
    if (auto own = read_logos(database, "id = ?", id); !own.empty())
        return std::move(own.front());
    const auto asset = store::find<Asset>(database, id);
    return asset ? std::optional(of_profile(*asset)) : std::nullopt;
}

std::vector<LogoAsset> list_logos(Queries& database, const std::optional<std::string>& of_profile)
{
    auto logos = read_logos(database, "origin = ? ORDER BY created_at DESC, id", "IMPORTED");
    if (of_profile && read_logos(database, "id = ?", *of_profile).empty())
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
    for (const LogoAsset& old : read_logos(transaction, "origin = ?", GENERATED)) {
        if (wanted.contains(old.asset_id))
            continue;
        transaction.execute("DELETE FROM brand_logos WHERE id = ?", old.asset_id);
        store::remove<Asset>(context, transaction, old.asset_id);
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
