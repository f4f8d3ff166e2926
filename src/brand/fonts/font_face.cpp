#include "brand/fonts/font_face.h"

#include FT_BBOX_H
#include FT_TRUETYPE_TABLES_H

#include <stdexcept>

namespace vellamor::brand
{

namespace
{

void require(FT_Error error, const char* what)
{
    if (error != 0)
        throw std::runtime_error(what);
}

}

FontFace::FontFace(std::string_view contents)
{
    require(FT_Init_FreeType(&library), "no memory");
    const FT_Error error = FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(contents.data()),
                                              static_cast<FT_Long>(contents.size()), 0, &face);
    if (error != 0 || !FT_IS_SCALABLE(face)) {
        FT_Done_FreeType(library);
        throw std::runtime_error(error == FT_Err_Unknown_File_Format ? "unknown magic" : "malformed font");
    }
}

FontFace::~FontFace()
{
    FT_Done_FreeType(library);
}

void FontFace::load(FT_UInt glyph) const
{
    require(FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE | FT_LOAD_NO_BITMAP), "malformed font");
}

std::optional<Glyph> FontFace::glyph(char32_t character) const
{
    Glyph glyph = {.index = FT_Get_Char_Index(face, character)};
    if (glyph.index == 0)
        return std::nullopt;
    load(glyph.index);
    glyph.advance = static_cast<double>(face->glyph->metrics.horiAdvance);
    if (face->glyph->outline.n_points > 0) {
        FT_BBox box;
        require(FT_Outline_Get_BBox(&face->glyph->outline, &box), "malformed font");
        glyph.ink = {static_cast<double>(box.xMin), static_cast<double>(box.xMax),
                     static_cast<double>(box.yMax)};
    }
    return glyph;
}

double FontFace::cap_height() const
{
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    if (os2 && os2->version != 0xFFFF && os2->version >= 2 && os2->sCapHeight > 0)
        return os2->sCapHeight;
    const auto letter = glyph(U'H');
    return letter && letter->ink && letter->ink->top > 0 ? letter->ink->top : 0.7 * face->units_per_EM;
}

}
