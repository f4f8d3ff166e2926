#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H

#include <optional>
#include <string>
#include <string_view>

namespace vellamor::brand
{

// What glyphs need besides their outlines; all in units of the font.
struct Glyph {
    FT_UInt index = 0;
    double advance = 0;

    // From left to right and upwards. Nothing for one that leaves no ink.
    struct Box {
        double left = 0;
        double right = 0;
        double top = 0;
    };

    std::optional<Box> ink;
};

// A font that is being read. Its contents must outlive it.
class FontFace
{
public:
    // Throws a std::runtime_error that says what is wrong with it.
    explicit FontFace(std::string_view contents);
    ~FontFace();
    FontFace(const FontFace&) = delete;
    FontFace& operator=(const FontFace&) = delete;

    FT_Face get() const { return face; }

    bool has(char32_t character) const { return FT_Get_Char_Index(face, character) != 0; }

    std::optional<Glyph> glyph(char32_t character) const;
    // Its outline stands in get()->glyph then.
    void load(FT_UInt glyph) const;
    // How high capitals are.
    double cap_height() const;

private:
    FT_Library library = nullptr;
    FT_Face face = nullptr;
};

}
