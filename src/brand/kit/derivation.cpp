#include "brand/kit/derivation.h"

#include "brand/kit/tokens.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::brand
{

namespace
{

// A logo that can't be shown is no reason to show nothing.
ChosenLogo add_logo(AppContext& context, const KitFonts& fonts, KitDerivation& derived)
{
    if (const auto* imported = std::get_if<ImportedLogo>(&derived.kit.logo)) {
        auto logo = find_logo(context, imported->asset_id);
        if (!logo)
            derived.logo_error = "El logotipo importado ya no existe. Elige otro o genera un monograma.";
        else if (!logo->present)
            derived.logo_error = fmt::format("El logotipo importado no se puede mostrar. {}", *logo->problem);
        else
            derived.imported_logo = std::move(logo);
        return {.asset_id = imported->asset_id};
    }
    try {
        KitLogo logo(context, derived.kit, fonts);
        derived.logos = std::move(logo.drawing);
        return {.asset_id = logo.chosen().asset_id};
    } catch (const AppError& failure) {
        derived.logo_error = failure.message;
        return {};
    }
}

}

KitDerivation derive(AppContext& context, const BrandKit& kit)
{
    KitDerivation derived = {.kit = checked(kit)};
    const KitFonts fonts = fonts_of(context, derived.kit.typography);
    const ChosenLogo logo = add_logo(context, fonts, derived);
    derived.visual = look_of(derived.kit, fonts, logo, {});
    derived.colors = derived_colors(derived.kit.palette);
    derived.checks = contrast_checks(derived.kit, derived.visual);
    derived.failing =
        static_cast<std::uint32_t>(std::ranges::count(derived.checks, false, &ContrastCheck::passes));
    derived.rec_warning = recording_warning(derived.kit);
    for (const AspectPreset aspect : {AspectPreset::HORIZONTAL16X9, AspectPreset::VERTICAL9X16})
        derived.video.push_back(
            sample_frame(aspect, derived.visual, derived.kit.public_name, derived.kit.tagline));
    derived.heading_font = fonts.heading.shown;
    derived.body_font = fonts.body.shown;
    derived.footer_text = footer_text(derived.kit);
    derived.tokens = design_tokens(derived.kit, derived.visual, derived.checks);
    return derived;
}

}
