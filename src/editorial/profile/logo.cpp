#include "editorial/profile/logo.h"

#include "core/base64.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/store/store.h"
#include "core/svg.h"
#include "core/text.h"
#include "core/time.h"
#include "core/whole_picture.h"
#include "domain/profiles.h"
#include "domain/projects.h"
#include "domain/records/assets.h"

#include <fmt/format.h>

namespace vellamor::editorial
{

namespace
{

// Begins the name under which the licenses list the profile's logo, whoever has put it there.
constexpr std::string_view LOGO = "Logotipo (";

struct PictureFormat {
    std::string_view extension;
    std::string_view mime;
};

PictureFormat format_of(std::string_view bytes)
{
    if (bytes.starts_with("\x89PNG"))
        return {"png", "image/png"};
    if (bytes.starts_with("\xFF\xD8\xFF"))
        return {"jpg", "image/jpeg"};
    if (bytes.size() > 12 && bytes.starts_with("RIFF") && bytes.substr(8).starts_with("WEBP"))
        return {"webp", "image/webp"};
    switch (judge_svg(bytes)) {
    case SvgContent::DRAWING:
        return {"svg", "image/svg+xml"};
    case SvgContent::ACTIVE:
        throw AppError::invalid_input("El SVG contiene scripts o recursos externos y no se importa.")
            .with_recovery("Exporta el logotipo como SVG plano o como PNG.");
    default:
        throw AppError::invalid_input("El archivo no es una imagen PNG, JPEG, WebP o SVG.");
    }
}

void make_logo(VisualIdentity& look, const Asset& picture, const LogoImportArgs& args)
{
    const std::string address(text::trim(args.source_url.value_or("")));
    look.logo_asset_id = picture.id;
    std::erase_if(look.asset_licenses,
                  [](const AssetLicense& license) { return license.resource.starts_with(LOGO); });
    look.asset_licenses.push_back(
        {.resource = fmt::format("{}{})", LOGO, projects::folder_name(args.file_name)),
         .license = *picture.license,
         .source_url = address.empty() ? std::nullopt : std::optional(address)});
}

}

LogoRef import_logo(AppContext& context, const LogoImportArgs& args)
{
    constexpr std::size_t LARGEST = 5 << 20;
    const std::string bytes = still_picture(decode_content(args.content_b64));
    if (bytes.empty() || bytes.size() > LARGEST)
        throw AppError::invalid_input("El logotipo está vacío o supera los 5 MB.");
    const std::string license(text::trim(args.license));
    if (license.empty())
        throw AppError::invalid_input(
            "Indica la licencia o la titularidad del logotipo (por ejemplo «Propio»).");
    const PictureFormat format = format_of(bytes);
    require_whole_picture(bytes);
    const std::string id = new_id();
    const std::filesystem::path path = context.folders.authorize_path(
        context.paths.root / "marca" / fmt::format("{}.{}", id, format.extension));
    const Asset picture = {.id = id,
                           .class_ = AssetClass::IMPORTED,
                           .kind = AssetKind::IMAGE,
                           .path = path.string(),
                           .size_bytes = static_cast<std::int64_t>(bytes.size()),
                           .sha256 = sha256(bytes),
                           .mime = std::string(format.mime),
                           .license = license,
                           .created_at = now_rfc3339()};
    write_file_atomic(path, bytes);
    try {
        context.database.write([&](Transaction& transaction) {
            store::save(context, transaction, picture);
            profiles::update(context, transaction,
                             [&](BrandProfile& profile) { make_logo(profile.visual, picture, args); });
        });
    } catch (...) {
        std::error_code ignored;
        std::filesystem::remove(path, ignored);
        throw;
    }
    return {picture.id, picture.path, *picture.sha256};
}

std::optional<LogoRef> current_logo(AppContext& context)
{
    const auto id = profiles::current(context).visual.logo_asset_id;
    const auto picture = id ? store::find<Asset>(context, *id) : std::nullopt;
    std::error_code ignored;
    if (!picture || !std::filesystem::is_regular_file(picture->path, ignored))
        return std::nullopt;
    return LogoRef{picture->id, picture->path, picture->sha256.value_or("")};
}

}
