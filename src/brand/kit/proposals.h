#pragma once

#include "domain/records/brand_kit.h"

namespace vellamor::brand
{

CHOICE(PaletteHarmony, MONOCHROME, ANALOGOUS, COMPLEMENTARY, SPLIT_COMPLEMENTARY, TRIADIC)
CHOICE(PaletteScheme, LIGHT, DARK)

struct PaletteProposal {
    std::string id;
    PaletteHarmony harmony{};
    PaletteScheme scheme{};
    std::string label;
    std::string description;
    Palette palette;
    // The author's colour couldn't be told from the background.
    bool primary_adjusted = false;
};
RECORD(PaletteProposal, id, harmony, scheme, label, description, palette, primary_adjusted)

// Palettes around a colour, always the same for the same one.
std::vector<PaletteProposal> propose_palettes(std::string_view seed);

}
