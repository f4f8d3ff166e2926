#include "brand/kit/contrast.h"

#include "brand/kit/colors.h"
#include "brand/kit/rules.h"

#include <cmath>

namespace vellamor::brand
{

namespace
{

double cut(double ratio)
{
    return std::floor(ratio * 100) / 100;
}

enum class Mended { NOTHING, FOREGROUND, BACKGROUND };

struct Pair {
    std::string_view id;
    std::string_view label;
    std::string_view usage;
    std::string foreground;
    std::string background;
    ContrastKind kind{};
    Mended mended = Mended::NOTHING;
    PaletteToken token{};
};

std::optional<ContrastFix> fix_of(const Pair& pair, double required)
{
    const bool is_text = pair.mended == Mended::FOREGROUND;
    const std::string& changed = is_text ? pair.foreground : pair.background;
    const std::string& kept = is_text ? pair.background : pair.foreground;
    const auto color = pair.mended == Mended::NOTHING ? std::nullopt : with_contrast(changed, kept, required);
    if (!color)
        return std::nullopt;
    return ContrastFix{pair.token, *color, cut(contrast(*color, kept))};
}

ContrastCheck check(const Pair& pair)
{
    const double required = pair.kind == ContrastKind::TEXT ? 4.5 : 3;
    const double ratio = contrast(pair.foreground, pair.background);
    return {.id = std::string(pair.id),
            .label = std::string(pair.label),
            .usage = std::string(pair.usage),
            .foreground = pair.foreground,
            .background = pair.background,
            .ratio = cut(ratio),
            .required = required,
            .kind = pair.kind,
            .passes = ratio >= required,
            .fix = fix_of(pair, required)};
}

Pair logo_pair(const LogoDesign& design, const Palette& palette)
{
    constexpr PaletteToken TOKENS[] = {PaletteToken::PRIMARY, PaletteToken::ACCENT, PaletteToken::TEXT};
    const std::string& color = logo_color(design, palette);
    if (design.shape == LogoShape::NONE)
        return {"logo_on_background",
                "Monograma sobre fondo",
                "Iniciales del logotipo sin forma de fondo",
                color,
                palette.background,
                ContrastKind::GRAPHIC,
                Mended::FOREGROUND,
                entry_of(TOKENS, design.color)};
    return {"logo_initials",
            "Iniciales del logotipo",
            "Iniciales sobre la forma del monograma (el color se elige solo)",
            initials_color(design, palette),
            color,
            ContrastKind::GRAPHIC};
}

}

std::vector<ContrastCheck> contrast_checks(const BrandKit& kit, const VisualIdentity& look)
{
    using enum ContrastKind;
    const Palette& colors = kit.palette;
    const SubtitleStyle& subtitles = look.subtitle_style;
    std::vector<Pair> pairs = {
        {"text_on_background", "Texto sobre fondo", "Texto de láminas y publicaciones", colors.text,
         colors.background, TEXT, Mended::FOREGROUND, PaletteToken::TEXT},
        {"text_on_secondary", "Texto sobre secundario", "Tablas, llamadas y cajas de las láminas",
         colors.text, colors.secondary, TEXT, Mended::BACKGROUND, PaletteToken::SECONDARY},
        {"primary_on_background", "Primario sobre fondo", "Logotipo, titulares destacados y formas",
         colors.primary, colors.background, GRAPHIC, Mended::FOREGROUND, PaletteToken::PRIMARY},
        {"accent_on_background", "Acento sobre fondo", "Cifras destacadas, enlaces y detalles", colors.accent,
         colors.background, GRAPHIC, Mended::FOREGROUND, PaletteToken::ACCENT},
        {"on_primary", "Texto sobre primario",
         "Botones de llamada y cabeceras de color (el color del texto se elige solo)",
         derived_colors(colors).on_primary, colors.primary, TEXT},
        {"subtitles", "Subtítulos",
         subtitles.background_color ? "Texto del subtítulo sobre su caja"
                                    : "Texto del subtítulo sobre su contorno",
         subtitles.color, subtitles.background_color.value_or(subtitles.outline_color), TEXT},
        {"lower_third", "Rótulo inferior", "Nombre y cargo sobre la barra del rótulo",
         look.lower_third_style.text_color, look.lower_third_style.bar_color, TEXT},
    };
    if (const auto* logo = std::get_if<GeneratedLogo>(&kit.logo))
        pairs.push_back(logo_pair(logo->design, colors));
    std::vector<ContrastCheck> checks;
    for (const Pair& pair : pairs)
        checks.push_back(check(pair));
    return checks;
}

std::optional<std::string> recording_warning(const BrandKit& kit)
{
    if (!looks_like_recording(kit.palette.primary))
        return std::nullopt;
    return "Tu color principal se parece al rojo que Vellamor reserva para REC. En tus contenidos (láminas, "
           "vídeos, hoja de marca) se usa tal cual: no hay que cambiarlo. Solo afecta a la interfaz: dentro "
           "de "
           "la aplicación tu color aparece únicamente en las vistas previas, nunca en botones ni estados, "
           "para "
           "que nada se confunda con «estoy grabando».";
}

}
