#pragma once

#include "brand/fonts/fonts.h"

// Draws the logo that an author has without a designer: his initials, and his name beside or below them.
namespace vellamor::brand
{

// In the brand's colours, dark for white paper, light for dark backgrounds.
CHOICE(LogoVariantKind, COLOR, MONO, NEGATIVE)
CHOICE(LogoLayerRole, SHAPE, INITIALS, NAME, TAGLINE)

struct LogoLayer {
    LogoLayerRole role{};
    // As SVG writes paths.
    std::string d;
    std::string fill;
    // A hole in the shape.
    bool knockout = false;
};
RECORD(LogoLayer, role, d, fill, knockout)

struct LogoVariant {
    LogoVariantKind variant{};
    double width = 0;
    double height = 0;
    // That stays free on every side; part of the size.
    double clear_space = 0;
    std::vector<LogoLayer> layers;
    std::string svg;
    // On which it is shown.
    std::string backdrop;
};
RECORD(LogoVariant, variant, width, height, clear_space, layers, svg, backdrop)

struct LogoSet {
    std::vector<LogoVariant> variants;
    // The initials alone, in colour.
    LogoVariant mark;
    std::vector<std::string> notes;
};
RECORD(LogoSet, variants, mark, notes)

// Fails when a font lacks a letter.
LogoSet draw_logo(const BrandKit& kit, const LogoDesign& design, const KitFonts& fonts);

// "logotipo-color", as its files are called.
std::string logo_name(LogoVariantKind variant);

}
