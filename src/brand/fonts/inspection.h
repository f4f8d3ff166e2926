#pragma once

#include "core/describe.h"

namespace vellamor::brand
{

CHOICE(FontFormat, TTF, OTF, WOFF2)
// What the font's maker allows.
CHOICE(FontEmbedding, INSTALLABLE, EDITABLE, PREVIEW_AND_PRINT, RESTRICTED, UNKNOWN)

// What a font says of itself.
struct FontFacts {
    std::string family;
    std::string style;
    std::string display_name;
    std::uint16_t weight = 400;
    bool italic = false;
    FontFormat format{};
    FontEmbedding embedding = FontEmbedding::UNKNOWN;
    bool subsetting = true;
    // The letters and signs of Spanish that it lacks.
    std::string missing_glyphs;
};

// Fails on what is no font, or none for Spanish texts. Its name doesn't count.
FontFacts inspect_font(std::string_view contents);

}
