#include "brand/logos/drawing.h"

#include "brand/fonts/font_face.h"
#include "brand/kit/colors.h"
#include "brand/kit/rules.h"
#include "core/svg.h"
#include "core/text.h"

#include FT_OUTLINE_H

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::brand
{

namespace
{

// All sizes are those of an SVG in which the monogram is a square of 256, with a quarter of it free around.
constexpr double CLEAR = 64;
constexpr double SIDE = 256;
constexpr double MIDDLE = CLEAR + SIDE / 2;
constexpr double HEIGHT = SIDE + 2 * CLEAR;
constexpr double GAP = 56.32;

double to_hundredths(double value)
{
    // Adding zero makes nothing of a minus before it.
    return std::round(value * 100) / 100 + 0.0;
}

std::string number(double value)
{
    std::string text = fmt::format("{:.2f}", to_hundredths(value));
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.'))
        text.pop_back();
    return text;
}

struct PathWriter {
    double scale = 1;
    double left = 0;
    double baseline = 0;
    std::string path = {};
    bool is_open = false;

    std::string point(const FT_Vector& at) const
    {
        return number(left + static_cast<double>(at.x) * scale) + " " +
               number(baseline - static_cast<double>(at.y) * scale);
    }

    void close()
    {
        if (is_open)
            path += 'Z';
        is_open = false;
    }
};

int move_to(const FT_Vector* to, void* user)
{
    auto& writer = *static_cast<PathWriter*>(user);
    writer.close();
    writer.path += "M" + writer.point(*to);
    writer.is_open = true;
    return 0;
}

int line_to(const FT_Vector* to, void* user)
{
    auto& writer = *static_cast<PathWriter*>(user);
    writer.path += "L" + writer.point(*to);
    return 0;
}

int conic_to(const FT_Vector* control, const FT_Vector* to, void* user)
{
    auto& writer = *static_cast<PathWriter*>(user);
    writer.path += "Q" + writer.point(*control) + " " + writer.point(*to);
    return 0;
}

int cubic_to(const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* user)
{
    auto& writer = *static_cast<PathWriter*>(user);
    writer.path += "C" + writer.point(*first) + " " + writer.point(*second) + " " + writer.point(*to);
    return 0;
}

// A text in one font, in units of the font.
class Line
{
public:
    Line(const FontFace& font, std::string_view text) : font(font)
    {
        double pen = 0;
        std::optional<double> first;
        for (const char32_t character : text::to_characters(text)) {
            const auto glyph = font.glyph(character);
            if (!glyph && !text::is_white_space(character))
                throw AppError::invalid_input(fmt::format(
                    "La tipografía de titulares no tiene el carácter «{}». Cámbialo o elige otra tipografía.",
                    text::from_characters({&character, 1})));
            if (!glyph) {
                pen += 0.25 * font.get()->units_per_EM;
                continue;
            }
            glyphs.emplace_back(glyph->index, pen);
            if (glyph->ink) {
                first = std::min(first.value_or(pen + glyph->ink->left), pen + glyph->ink->left);
                right = std::max(right, pen + glyph->ink->right);
            }
            pen += glyph->advance;
        }
        left = first.value_or(0);
        right = first ? right : pen;
    }

    // Of its ink.
    double width() const { return right - left; }

    std::string path(double scale, double x, double baseline) const
    {
        static constexpr FT_Outline_Funcs functions = {move_to, line_to, conic_to, cubic_to, 0, 0};
        PathWriter writer = {.scale = scale, .baseline = baseline};
        for (const auto& [glyph, pen] : glyphs) {
            font.load(glyph);
            writer.left = x + (pen - left) * scale;
            FT_Outline_Decompose(&font.get()->glyph->outline, &functions, &writer);
            writer.close();
        }
        return std::move(writer.path);
    }

private:
    const FontFace& font;
    std::vector<std::pair<FT_UInt, double>> glyphs;
    double left = 0;
    double right = 0;
};

std::string shape_path(LogoShape shape, double x)
{
    const auto write = [&](std::string_view form, auto... values) {
        return fmt::format(fmt::runtime(form), number(values)...);
    };
    const double end = x + SIDE;
    if (shape == LogoShape::CIRCLE)
        return write("M{0} {1}A{2} {2} 0 1 0 {3} {1}A{2} {2} 0 1 0 {0} {1}Z", x, MIDDLE, SIDE / 2, end);
    const double from = CLEAR + GAP;
    const double to = CLEAR + SIDE - GAP;
    return write("M{0} {4}H{1}A{7} {7} 0 0 1 {3} {5}V{6}A{7} {7} 0 0 1 {1} {8}H{0}A{7} {7} 0 0 1 {2} {6}V{5}"
                 "A{7} {7} 0 0 1 {0} {4}Z",
                 x + GAP, end - GAP, x, end, CLEAR, from, to, GAP, CLEAR + SIDE);
}

struct Layer {
    LogoLayerRole role{};
    std::string path;
};

// What is drawn, whatever its colours.
struct Artwork {
    double width = 0;
    double height = HEIGHT;
    std::vector<Layer> layers;
};

std::unique_ptr<FontFace> open(std::string_view contents)
{
    try {
        return std::make_unique<FontFace>(contents);
    } catch (const std::runtime_error& failure) {
        throw AppError::invalid_input(
            "No se ha podido leer la tipografía de titulares para dibujar el logotipo.")
            .with_detail(failure.what());
    }
}

class Drawing
{
public:
    Drawing(const BrandKit& kit, const LogoDesign& design, const KitFonts& fonts)
        : kit(kit), design(design), heading(open(fonts.heading.contents)), body(open(fonts.body.contents)),
          capital(heading->cap_height()), initials(*heading, design.initials)
    {
        const double ink = std::max(initials.width(), 1.0);
        if (design.shape == LogoShape::NONE) {
            scale = 0.7 * SIDE / capital;
            mark_width = ink * scale;
            return;
        }
        const double wanted = text::length(design.initials) == 1 ? 0.46 * SIDE : 0.4 * SIDE;
        const double room = design.shape == LogoShape::CIRCLE ? 0.6 * SIDE : 0.66 * SIDE;
        scale = std::min(wanted / capital, room / ink);
    }

    Artwork draw(LogoLayout layout) const
    {
        if (layout == LogoLayout::MARK || kit.public_name.empty())
            return {.width = mark_width + 2 * CLEAR, .layers = mark(CLEAR)};
        return layout == LogoLayout::HORIZONTAL ? beside() : below();
    }

private:
    std::vector<Layer> mark(double x) const
    {
        std::vector<Layer> layers;
        double left = x;
        if (design.shape != LogoShape::NONE) {
            layers.push_back({LogoLayerRole::SHAPE, shape_path(design.shape, x)});
            left += (SIDE - initials.width() * scale) / 2;
        }
        layers.push_back({LogoLayerRole::INITIALS, initials.path(scale, left, MIDDLE + capital * scale / 2)});
        return layers;
    }

    bool has_tagline() const { return design.show_tagline && !kit.tagline.empty(); }

    Artwork beside() const
    {
        constexpr double TAGLINE = 24.32;
        const Line name(*heading, kit.public_name);
        const double name_height = has_tagline() ? 51.2 : 61.44;
        const double block = name_height + (has_tagline() ? 21.76 + TAGLINE : 0);
        const double top = CLEAR + (SIDE - block) / 2;
        const double x = CLEAR + mark_width + GAP;
        double width = name.width() * name_height / capital;
        Artwork art = {.layers = mark(CLEAR)};
        art.layers.push_back({LogoLayerRole::NAME, name.path(name_height / capital, x, top + name_height)});
        if (has_tagline()) {
            const Line tagline(*body, kit.tagline);
            const double size = TAGLINE / body->cap_height();
            width = std::max(width, tagline.width() * size);
            art.layers.push_back({LogoLayerRole::TAGLINE, tagline.path(size, x, top + block)});
        }
        art.width = x + width + CLEAR;
        return art;
    }

    Artwork below() const
    {
        const Line name(*heading, kit.public_name);
        const double size = 43.52 / capital;
        const std::optional<Line> tagline =
            has_tagline() ? std::optional<Line>(std::in_place, *body, kit.tagline) : std::nullopt;
        const double small = 21.76 / body->cap_height();
        const double width =
            std::max({mark_width, name.width() * size, tagline ? tagline->width() * small : 0});
        const auto centred = [&](double own) { return CLEAR + (width - own) / 2; };
        Artwork art = {.width = width + 2 * CLEAR,
                       .height = tagline ? 515.84 : 473.6,
                       .layers = mark(centred(mark_width))};
        art.layers.push_back({LogoLayerRole::NAME, name.path(size, centred(name.width() * size), 409.6)});
        if (tagline)
            art.layers.push_back(
                {LogoLayerRole::TAGLINE, tagline->path(small, centred(tagline->width() * small), 451.84)});
        return art;
    }

    const BrandKit& kit;
    const LogoDesign& design;
    const std::unique_ptr<FontFace> heading;
    const std::unique_ptr<FontFace> body;
    const double capital;
    const Line initials;
    double scale = 1;
    double mark_width = SIDE;
};

std::string svg_of(const LogoVariant& logo, std::string_view title)
{
    const std::string width = number(logo.width);
    const std::string height = number(logo.height);
    std::string holes;
    std::string paths;
    for (const LogoLayer& layer : logo.layers)
        if (layer.knockout)
            holes += fmt::format("<path d=\"{}\" fill=\"#000\"/>", layer.d);
    for (const LogoLayer& layer : logo.layers)
        if (!layer.knockout)
            paths += fmt::format(
                "<path d=\"{}\" fill=\"{}\"{}/>\n", layer.d, layer.fill,
                layer.role == LogoLayerRole::SHAPE && !holes.empty() ? " mask=\"url(#calado)\"" : "");
    if (!holes.empty())
        holes = fmt::format("<defs><mask id=\"calado\" maskUnits=\"userSpaceOnUse\" x=\"0\" y=\"0\" "
                            "width=\"{0}\" height=\"{1}\"><rect width=\"{0}\" height=\"{1}\" "
                            "fill=\"#fff\"/>{2}</mask></defs>\n",
                            width, height, holes);
    return fmt::format("<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 {0} {1}\" width=\"{0}\" "
                       "height=\"{1}\" role=\"img\" aria-label=\"{2}\">\n<title>{2}</title>\n{3}{4}</svg>\n",
                       width, height, escape_xml(title), holes, paths);
}

std::string fill_of(LogoLayerRole role, const BrandKit& kit, const LogoDesign& design)
{
    const Palette& palette = kit.palette;
    switch (role) {
    case LogoLayerRole::SHAPE:
        return logo_color(design, palette);
    case LogoLayerRole::INITIALS:
        return design.shape == LogoShape::NONE ? logo_color(design, palette)
                                               : initials_color(design, palette);
    case LogoLayerRole::NAME:
        return palette.text;
    default:
        return derived_colors(palette).muted;
    }
}

LogoVariant colored(const Artwork& art, LogoVariantKind kind, const BrandKit& kit, const LogoDesign& design,
                    std::string_view title)
{
    const DerivedColors colors = derived_colors(kit.palette);
    const std::string dark = contrast(colors.darkest, "#FFFFFF") >= 7 ? colors.darkest : "#101114";
    const std::string light = contrast(colors.lightest, "#101114") >= 12 ? colors.lightest : "#FFFFFF";
    LogoVariant logo = {.variant = kind,
                        .width = to_hundredths(art.width),
                        .height = to_hundredths(art.height),
                        .clear_space = CLEAR};
    const bool has_color = kind == LogoVariantKind::COLOR;
    logo.backdrop = has_color ? kit.palette.background : kind == LogoVariantKind::MONO ? "#FFFFFF" : dark;
    for (const Layer& layer : art.layers)
        logo.layers.push_back({.role = layer.role,
                               .d = layer.path,
                               .fill = has_color                       ? fill_of(layer.role, kit, design)
                                       : kind == LogoVariantKind::MONO ? dark
                                                                       : light,
                               .knockout = !has_color && layer.role == LogoLayerRole::INITIALS &&
                                           design.shape != LogoShape::NONE});
    logo.svg = svg_of(logo, title);
    return logo;
}

std::vector<std::string> notes_of(const BrandKit& kit, const LogoDesign& design)
{
    std::vector<std::string> notes;
    if (design.layout == LogoLayout::MARK)
        return notes;
    if (kit.public_name.empty())
        notes.push_back("Sin nombre público solo se puede dibujar el monograma. Escribe tu nombre para usar "
                        "esta composición.");
    if (design.show_tagline && kit.tagline.empty())
        notes.push_back("No hay lema que añadir bajo el nombre.");
    return notes;
}

}

LogoSet draw_logo(const BrandKit& kit, const LogoDesign& design, const KitFonts& fonts)
{
    const Drawing drawing(kit, design, fonts);
    const std::string mark_title = fmt::format("Monograma {}", design.initials);
    const std::string title =
        kit.public_name.empty() ? mark_title : fmt::format("Logotipo de {}", kit.public_name);
    const Artwork whole = drawing.draw(design.layout);
    LogoSet logos;
    for (const LogoVariantKind kind :
         {LogoVariantKind::COLOR, LogoVariantKind::MONO, LogoVariantKind::NEGATIVE})
        logos.variants.push_back(colored(whole, kind, kit, design, title));
    logos.mark = colored(drawing.draw(LogoLayout::MARK), LogoVariantKind::COLOR, kit, design, mark_title);
    logos.notes = notes_of(kit, design);
    return logos;
}

std::string logo_name(LogoVariantKind variant)
{
    constexpr std::string_view NAMES[] = {"color", "monocromo", "negativo"};
    return fmt::format("logotipo-{}", entry_of(NAMES, variant));
}

}
