#pragma once

#include "domain/records/brand_kit.h"

namespace vellamor::brand
{

CHOICE(PaletteToken, PRIMARY, SECONDARY, ACCENT, TEXT, BACKGROUND)
CHOICE(ContrastKind, TEXT, GRAPHIC)

// Another colour for one of the palette's, with which the pair can be read.
struct ContrastFix {
    PaletteToken token{};
    std::string color;
    double ratio = 0;
};
RECORD(ContrastFix, token, color, ratio)

// Two colours that the brand's contents show together. Ratios are cut to two decimals, never rounded up.
struct ContrastCheck {
    std::string id;
    std::string label;
    std::string usage;
    std::string foreground;
    std::string background;
    double ratio = 0;
    double required = 0;
    ContrastKind kind{};
    bool passes = false;
    std::optional<ContrastFix> fix;
};
RECORD(ContrastCheck, id, label, usage, foreground, background, ratio, required, kind, passes, fix)

std::vector<ContrastCheck> contrast_checks(const BrandKit& kit, const VisualIdentity& look);
// What the author is told when his colour is like that of a running recording.
std::optional<std::string> recording_warning(const BrandKit& kit);

}
