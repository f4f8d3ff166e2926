#pragma once

#include "brand/fonts/fonts.h"
#include "domain/records/profiles.h"

// What a kit may hold, and what follows from it without further ado.
namespace vellamor::brand
{

// With tidy texts and colours. Fails on what is out of bounds.
BrandKit checked(BrandKit kit);

// That of an author who has saved none: what his profile looks like.
BrandKit kit_of(const BrandProfile& profile);

struct DerivedColors {
    std::string on_primary;
    std::string on_accent;
    std::string muted;
    std::string darkest;
    std::string lightest;
};
RECORD(DerivedColors, on_primary, on_accent, muted, darkest, lightest)

DerivedColors derived_colors(const Palette& palette);
const std::string& logo_color(const LogoDesign& design, const Palette& palette);
// Those of a monogram on its shape.
std::string initials_color(const LogoDesign& design, const Palette& palette);

std::string footer_text(const BrandKit& kit);

// What the profile says of the brand's logo.
struct ChosenLogo {
    std::optional<std::string> asset_id;
    std::optional<AssetLicense> license;
};

// What all others see of the brand. Licenses of other things are kept.
VisualIdentity look_of(const BrandKit& kit, const KitFonts& fonts, const ChosenLogo& logo,
                       const std::vector<AssetLicense>& licenses);
// Licenses alone are no difference.
bool looks_different(const VisualIdentity& one, const VisualIdentity& other);

}
