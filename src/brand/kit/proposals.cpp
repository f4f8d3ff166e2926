#include "brand/kit/proposals.h"

#include "brand/kit/colors.h"
#include "core/json.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::brand
{

namespace
{

// In degrees from the author's colour.
struct Harmony {
    std::string_view label;
    double secondary = 0;
    double accent = 0;
    std::string_view description;
};

constexpr Harmony HARMONIES[] = {
    {"Monocromática", 0, 0, "Un solo tono en varias luminosidades. Sobria y fácil de mantener."},
    {"Análoga", 30, -30, "Tonos vecinos en el círculo cromático. Armónica y tranquila."},
    {"Complementaria", 0, 180, "El acento va en el tono opuesto: destaca mucho en llamadas y cifras."},
    {"Complementaria dividida", 150, 210,
     "Dos apoyos a ambos lados del tono opuesto. Contraste con menos tensión."},
    {"Triádica", 120, 240, "Tres tonos equidistantes. Viva; conviene usar el acento con mesura."},
};

struct Tone {
    double lightness = 0;
    double chroma = 0;
};

struct Scheme {
    std::string_view label;
    Tone background;
    Tone text;
    Tone secondary;
    // For a secondary colour on which the text can't be read.
    Tone calmer_secondary;
    double only_accent = 0;
    double accent = 0;
};

constexpr Scheme SCHEMES[] = {
    {"fondo claro", {0.985, 0.008}, {0.22, 0.025}, {0.93, 0.035}, {0.95, 0.02}, 0.4, 0.55},
    {"fondo oscuro", {0.19, 0.015}, {0.96, 0.008}, {0.27, 0.035}, {0.24, 0.02}, 0.85, 0.75},
};

Palette palette_of(const std::string& seed, const Harmony& harmony, const Scheme& scheme)
{
    const Lch own = to_lch(parse_color(seed));
    // Around a grey everything is grey.
    const double colored = own.chroma >= 0.02 ? 1 : 0;
    const auto tone = [&](const Tone& tone, double turn) {
        return hex_of(from_lch({tone.lightness, tone.chroma * colored, own.hue + turn}));
    };
    const bool is_alone = &harmony == &HARMONIES[0];
    const Tone accent = {is_alone ? scheme.only_accent : scheme.accent,
                         std::clamp(own.chroma, 0.09, 0.19) * (is_alone ? 0.6 : 1)};
    Palette palette = {.primary = seed,
                       .secondary = tone(scheme.secondary, harmony.secondary),
                       .accent = tone(accent, harmony.accent),
                       .text = tone(scheme.text, 0),
                       .background = tone(scheme.background, 0)};
    if (with_contrast(palette.text, palette.secondary, 4.5))
        palette.secondary = tone(scheme.calmer_secondary, harmony.secondary);
    palette.accent = with_contrast(palette.accent, palette.background, 3).value_or(palette.accent);
    palette.primary = with_contrast(seed, palette.background, 3).value_or(seed);
    return palette;
}

}

std::vector<PaletteProposal> propose_palettes(std::string_view seed)
{
    const std::string color = normalize_color(seed);
    std::vector<PaletteProposal> proposals;
    for (const PaletteScheme scheme : {PaletteScheme::LIGHT, PaletteScheme::DARK})
        for (const Harmony& harmony : HARMONIES) {
            const auto kind = static_cast<PaletteHarmony>(&harmony - HARMONIES);
            const Scheme& tones = entry_of(SCHEMES, scheme);
            const Palette palette = palette_of(color, harmony, tones);
            const auto is_same = [&](const PaletteProposal& other) {
                return to_json(other.palette) == to_json(palette);
            };
            if (std::ranges::any_of(proposals, is_same))
                continue;
            proposals.push_back({.id = fmt::format("{}_{}", to_text(kind), to_text(scheme)),
                                 .harmony = kind,
                                 .scheme = scheme,
                                 .label = fmt::format("{} · {}", harmony.label, tones.label),
                                 .description = std::string(harmony.description),
                                 .palette = palette,
                                 .primary_adjusted = palette.primary != color});
        }
    return proposals;
}

}
