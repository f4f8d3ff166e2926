#pragma once

#include "brand/kit/contrast.h"
#include "brand/logos/logos.h"
#include "brand/video/sample.h"

namespace vellamor::brand
{

struct KitArg {
    BrandKit kit;
};
RECORD(KitArg, kit)

// All that follows from a kit, saved or not.
struct KitDerivation {
    BrandKit kit;
    VisualIdentity visual;
    DerivedColors colors;
    std::vector<ContrastCheck> checks;
    std::uint32_t failing = 0;
    std::optional<std::string> rec_warning;
    // Nothing without a generated logo, and for one that can't be drawn.
    std::optional<LogoSet> logos;
    std::optional<std::string> logo_error;
    std::optional<LogoAsset> imported_logo;
    std::vector<VideoFrameLayout> video;
    ResolvedFont heading_font;
    ResolvedFont body_font;
    std::string footer_text;
    Json tokens;
};
RECORD(KitDerivation, kit, visual, colors, checks, failing, rec_warning, logos, logo_error, imported_logo,
       video, heading_font, body_font, footer_text, tokens)

KitDerivation derive(AppContext& context, const BrandKit& kit);

}
