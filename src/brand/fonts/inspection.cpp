#include "brand/fonts/inspection.h"

#include "brand/fonts/font_face.h"
#include "core/error.h"
#include "core/text.h"

#include FT_SFNT_NAMES_H
#include FT_TRUETYPE_TABLES_H

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::brand
{

namespace
{

using namespace std::string_view_literals;

constexpr std::u32string_view SPANISH = U"áéíóúüñÁÉÍÓÚÜÑ¿¡«»€ºª";
constexpr std::u32string_view LATIN = U"AaZz09";
constexpr std::u32string_view EVERYDAY =
    U"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789.,:;()%-!?'\"/+=&–—‘’“”…";
constexpr std::uint64_t MOST_UNPACKED = 64 << 20;

AppError refused(std::string message)
{
    return AppError::invalid_input(std::move(message))
        .with_recovery("Importa un archivo TTF, OTF o WOFF2 íntegro. La extensión no basta: se comprueba el "
                       "contenido.");
}

AppError damaged_woff2(std::string_view reason)
{
    return refused("El archivo WOFF2 está dañado o no es íntegro.").with_detail(std::string(reason));
}

std::uint64_t number_at(std::string_view file, std::size_t place, int bytes)
{
    std::uint64_t value = 0;
    for (int index = 0; index < bytes; ++index)
        value = value << 8 | static_cast<unsigned char>(file[place + index]);
    return value;
}

// Of a file that ends too soon, a part may still be drawn.
bool has_all_tables(std::string_view file)
{
    constexpr std::size_t HEADER = 12;
    constexpr std::size_t ENTRY = 16;
    if (file.size() < HEADER)
        return false;
    const std::size_t end = HEADER + number_at(file, 4, 2) * ENTRY;
    if (end > file.size())
        return false;
    for (std::size_t entry = HEADER; entry < end; entry += ENTRY)
        if (number_at(file, entry + 8, 4) + number_at(file, entry + 12, 4) > file.size())
            return false;
    return true;
}

// Reads what a WOFF2 file says of itself before anything of it is unpacked.
class Woff2Directory
{
public:
    explicit Woff2Directory(std::string_view file) : file(file) {}

    void check()
    {
        if (file.size() < 24)
            throw damaged_woff2("cabecera");
        if (file.substr(4, 4) == "ttcf")
            throw refused("El archivo WOFF2 es una colección de fuentes. Importa cada estilo por separado.");
        if (number_at(file, 8, 4) != file.size())
            throw damaged_woff2("la longitud declarada no coincide con el archivo");
        const std::uint64_t tables = number_at(file, 12, 2);
        if (tables == 0 || tables > 4096 || number_at(file, 16, 4) > MOST_UNPACKED)
            throw damaged_woff2("número de tablas o tamaño no admitidos");
        std::uint64_t unpacked = 0;
        position = 48;
        for (std::uint64_t table = 0; table < tables; ++table)
            unpacked += table_length();
        if (position + number_at(file, 20, 4) > file.size())
            throw damaged_woff2("el bloque comprimido se sale del archivo");
        if (unpacked > MOST_UNPACKED)
            throw damaged_woff2("tamaño descomprimido no admitido");
    }

private:
    std::uint64_t next_byte()
    {
        if (position >= file.size())
            throw damaged_woff2("directorio");
        return static_cast<unsigned char>(file[position++]);
    }

    // In groups of seven bits, each but the last with the highest one set.
    std::uint64_t next_number()
    {
        std::uint64_t value = 0;
        for (int group = 0; group < 5; ++group) {
            const std::uint64_t byte = next_byte();
            if ((group == 0 && byte == 0x80) || value > 0x1FFFFFF)
                break;
            value = value << 7 | (byte & 0x7F);
            if (byte < 0x80)
                return value;
        }
        throw damaged_woff2("directorio");
    }

    std::uint64_t table_length()
    {
        constexpr std::uint64_t HMTX = 3;
        constexpr std::uint64_t GLYF = 10;
        constexpr std::uint64_t LOCA = 11;
        constexpr std::uint64_t OTHER = 63;
        const std::uint64_t flags = next_byte();
        const std::uint64_t tag = flags & 63;
        const std::uint64_t version = flags >> 6;
        if (tag == OTHER)
            position += 4;
        const std::uint64_t length = next_number();
        const bool is_transformed = tag == GLYF || tag == LOCA ? version != 3
                                    : tag == HMTX              ? version == 1
                                                               : version != 0;
        return is_transformed ? next_number() : length;
    }

    const std::string_view file;
    std::size_t position = 0;
};

FontFormat format_of(std::string_view contents)
{
    if (contents.size() < 12)
        throw refused("El archivo está vacío o incompleto.");
    const std::string_view begin = contents.substr(0, 4);
    if (begin == "\0\1\0\0"sv || begin == "true")
        return FontFormat::TTF;
    if (begin == "OTTO")
        return FontFormat::OTF;
    if (begin == "wOF2")
        return FontFormat::WOFF2;
    if (begin == "ttcf")
        throw refused("El archivo es una colección de fuentes (TTC). Importa cada estilo por separado.");
    if (begin == "wOFF")
        throw refused("El archivo es WOFF (versión 1), que Vellamor no importa.");
    throw refused("El archivo no es una fuente TTF, OTF ni WOFF2 (su contenido no corresponde a ninguno de "
                  "esos formatos).");
}

std::string from_utf16(std::string_view bytes)
{
    std::u32string characters;
    for (std::size_t place = 0; place + 1 < bytes.size(); place += 2) {
        const char32_t unit =
            static_cast<unsigned char>(bytes[place]) << 8 | static_cast<unsigned char>(bytes[place + 1]);
        const bool ends_pair = unit >= 0xDC00 && unit < 0xE000 && !characters.empty() &&
                               characters.back() >= 0xD800 && characters.back() < 0xDC00;
        if (ends_pair)
            characters.back() = 0x10000 + ((characters.back() - 0xD800) << 10) + (unit - 0xDC00);
        else
            characters += unit;
    }
    return text::from_characters(characters);
}

// Without what would end the name in a subtitle script or a style sheet.
std::string clean_name(std::string_view name)
{
    constexpr std::size_t MOST_CHARACTERS = 80;
    std::u32string characters = text::to_characters(name);
    std::erase_if(characters, [](char32_t character) {
        return character < 0x20 || (character >= 0x7F && character <= 0x9F) ||
               U"\",<>\\{}"sv.find(character) != std::u32string_view::npos;
    });
    const std::string clean = text::from_characters(characters);
    return std::string(
        text::first_characters(text::join(text::split_white_space(clean), " "), MOST_CHARACTERS));
}

// The English one first.
std::optional<std::string> find_name(const FontFace& font, FT_UShort id)
{
    std::optional<std::string> first;
    for (FT_UInt index = 0; index < FT_Get_Sfnt_Name_Count(font.get()); ++index) {
        FT_SfntName entry;
        if (FT_Get_Sfnt_Name(font.get(), index, &entry) != 0 || entry.name_id != id)
            continue;
        const bool is_windows = entry.platform_id == 3 && entry.encoding_id <= 1;
        if (!is_windows && entry.platform_id != 0)
            continue;
        std::string name =
            clean_name(from_utf16({reinterpret_cast<const char*>(entry.string), entry.string_len}));
        if (name.empty())
            continue;
        if (is_windows && entry.language_id == 0x0409)
            return name;
        if (!first)
            first = std::move(name);
    }
    return first;
}

void read_names(const FontFace& font, FontFacts& facts)
{
    const auto family = find_name(font, 1);
    const auto typographic = find_name(font, 16);
    if (!family && !typographic)
        throw refused("La fuente no declara su nombre de familia.");
    facts.family = family ? *family : *typographic;
    const auto style = find_name(font, 2);
    const auto typographic_style = find_name(font, 17);
    facts.style = style ? *style : typographic_style.value_or("Regular");
    facts.display_name =
        fmt::format("{} {}", typographic.value_or(facts.family), typographic_style.value_or(facts.style));
}

FontEmbedding embedding_of(const TT_OS2& table)
{
    const int permission = table.fsType & 15;
    if (permission == 0)
        return FontEmbedding::INSTALLABLE;
    // Older fonts may name several; the mildest holds.
    const bool is_old = table.version <= 2;
    if (is_old ? permission & 8 : permission == 8)
        return FontEmbedding::EDITABLE;
    if (is_old ? permission & 4 : permission == 4)
        return FontEmbedding::PREVIEW_AND_PRINT;
    return is_old || permission == 2 ? FontEmbedding::RESTRICTED : FontEmbedding::UNKNOWN;
}

void read_style(const FontFace& font, FontFacts& facts)
{
    constexpr int ITALIC = 1;
    constexpr int OBLIQUE = 1 << 9;
    constexpr int NO_SUBSETS = 0x100;
    const auto* post = static_cast<const TT_Postscript*>(FT_Get_Sfnt_Table(font.get(), FT_SFNT_POST));
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(font.get(), FT_SFNT_OS2));
    facts.italic = post && post->italicAngle != 0;
    if (!os2 || os2->version == 0xFFFF)
        return;
    facts.weight = os2->usWeightClass;
    facts.italic = facts.italic || (os2->fsSelection & ITALIC) != 0 ||
                   (os2->version >= 4 && (os2->fsSelection & OBLIQUE) != 0);
    facts.embedding = embedding_of(*os2);
    facts.subsetting = os2->version <= 1 || (os2->fsType & NO_SUBSETS) == 0;
}

// A letter that the font says it has. A damaged outline leaves a gap in the middle of a name, and without its
// width the next letter stands upon it.
bool is_drawn(const FontFace& font, char32_t letter)
{
    try {
        const auto glyph = font.glyph(letter);
        return !glyph || (glyph->ink && glyph->advance > 0);
    } catch (const std::runtime_error&) {
        return false;
    }
}

void read_letters(const FontFace& font, FontFacts& facts)
{
    if (font.get()->num_glyphs <= 1)
        throw refused("La fuente no contiene glifos.");
    if (!std::ranges::all_of(LATIN, [&](char32_t letter) { return font.has(letter); }))
        throw refused("La fuente no incluye el alfabeto latino básico: no sirve para tus textos.");
    if (!std::ranges::all_of(EVERYDAY, [&](char32_t letter) { return is_drawn(font, letter); }) ||
        !std::ranges::all_of(SPANISH, [&](char32_t letter) { return is_drawn(font, letter); }))
        throw refused("La fuente está dañada: algunas de sus letras no se pueden dibujar.");
    std::u32string missing;
    std::ranges::copy_if(SPANISH, std::back_inserter(missing),
                         [&](char32_t letter) { return !font.has(letter); });
    facts.missing_glyphs = text::from_characters(missing);
}

std::unique_ptr<FontFace> open(std::string_view contents, FontFormat format)
{
    try {
        return std::make_unique<FontFace>(contents);
    } catch (const std::runtime_error& failure) {
        if (format == FontFormat::WOFF2)
            throw damaged_woff2(fmt::format("descompresión Brotli: {}", failure.what()));
        throw refused("La fuente está dañada: no se han podido leer sus tablas.").with_detail(failure.what());
    }
}

}

FontFacts inspect_font(std::string_view contents)
{
    FontFacts facts = {.format = format_of(contents)};
    if (facts.format == FontFormat::WOFF2)
        Woff2Directory(contents).check();
    else if (!has_all_tables(contents))
        throw refused("La fuente está dañada: el archivo no está entero.");
    const auto font = open(contents, facts.format);
    // Nothing is written in a WOFF2 font, whatever it holds.
    if (facts.format != FontFormat::WOFF2)
        read_letters(*font, facts);
    read_names(*font, facts);
    read_style(*font, facts);
    return facts;
}

}
