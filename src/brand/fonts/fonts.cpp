#include "brand/fonts/fonts.h"

#include "core/fonts.h"
#include "core/settings.h"
#include "core/text.h"

#include <fcntl.h>
#include <fmt/format.h>

#include <algorithm>

namespace vellamor::brand
{

namespace
{

// As the table has it.
struct FontRow {
    std::string id;
    std::string family;
    std::string style;
    std::string display_name;
    std::uint16_t weight = 400;
    bool italic = false;
    std::string format;
    std::string path;
    std::string sha256;
    std::int64_t size_bytes = 0;
    std::string original_name;
    std::string license;
    std::optional<std::string> source_url;
    std::string embedding;
    bool subsetting = true;
    std::string missing_glyphs;
    std::string created_at;
};
RECORD(FontRow, id, family, style, display_name, weight, italic, format, path, sha256, size_bytes,
       original_name, license, source_url, embedding, subsetting, missing_glyphs, created_at)

template <Choice T>
T known(std::string_view text, T otherwise)
{
    const auto texts = choices_of(static_cast<const T*>(nullptr));
    const auto found = std::ranges::find(texts, text);
    return found == texts.end() ? otherwise : static_cast<T>(found - texts.begin());
}

ImportedFont to_font(FontRow row)
{
    const FontFormat format = known(row.format, FontFormat::TTF);
    const FontEmbedding embedding = known(row.embedding, FontEmbedding::UNKNOWN);
    std::error_code unreachable;
    return {.id = std::move(row.id),
            .family = std::move(row.family),
            .style = std::move(row.style),
            .display_name = std::move(row.display_name),
            .weight = row.weight,
            .italic = row.italic,
            .format = format,
            .path = row.path,
            .sha256 = std::move(row.sha256),
            .size_bytes = row.size_bytes,
            .original_name = std::move(row.original_name),
            .license = std::move(row.license),
            .source_url = std::move(row.source_url),
            .embedding = embedding,
            .subsetting = row.subsetting,
            .usage = font_usage(format, embedding, row.missing_glyphs),
            .present = std::filesystem::is_regular_file(row.path, unreachable),
            .created_at = std::move(row.created_at)};
}

std::string_view pdf_note(FontEmbedding embedding)
{
    switch (embedding) {
    case FontEmbedding::PREVIEW_AND_PRINT:
        return "La fuente permite incrustarse solo para ver e imprimir: es suficiente para un PDF.";
    case FontEmbedding::RESTRICTED:
        return "La propia fuente prohíbe incrustarse (permiso «restringido»): no se incrustará en los PDF; "
               "en "
               "su lugar se usará IBM Plex Sans.";
    case FontEmbedding::UNKNOWN:
        return "La fuente no declara permisos de incrustación: se incrustará en los PDF bajo la licencia que "
               "has indicado.";
    default:
        return "Se incrusta en los PDF.";
    }
}

// Mono has one weight for all texts of the brand.
UsedFont packed(FontFamily family, FontRole role)
{
    constexpr std::string_view NAMES[] = {"IBM Plex Sans", "IBM Plex Serif", "IBM Plex Mono"};
    const std::string_view name = entry_of(NAMES, family);
    const int weight = role == FontRole::HEADING && family != FontFamily::PLEX_MONO ? 600 : 400;
    const auto font = std::ranges::find_if(
        packed_fonts(), [&](const FontFile& file) { return file.family == name && file.weight == weight; });
    return {.shown = {.family = std::string(name), .builtin = family},
            .contents = std::string(font->contents)};
}

UsedFont imported(AppContext& context, const std::string& id)
{
    const ImportedFont font = get_font(context, id);
    if (!font.usage.selectable)
        throw AppError::invalid_input(fmt::format("«{}» está en {} y no se puede usar en tus contenidos.",
                                                  font.display_name, to_text(font.format)))
            .with_recovery("Importa la versión TTF u OTF de la fuente.");
    if (!font.present)
        throw AppError(
            ErrorCode::NOT_FOUND,
            fmt::format("El archivo de la tipografía «{}» ya no está en disco.", font.display_name))
            .with_recovery("Vuelve a importarla o elige otra tipografía.");
    return {.shown = {.family = font.family,
                      .builtin = {},
                      .path = font.path,
                      .pdf = font.usage.pdf,
                      .subset = font.subsetting},
            .contents = read_file(context.folders.open(font.path, O_RDONLY)),
            .license = AssetLicense{
                .resource = fmt::format("Tipografía «{}» ({})", font.display_name, font.original_name),
                .license = font.license,
                .source_url = font.source_url}};
}

UsedFont font_of(AppContext& context, const FontChoice& choice, FontRole role)
{
    const auto* builtin = std::get_if<BuiltinFont>(&choice);
    return builtin ? packed(builtin->family, role)
                   : imported(context, std::get<ImportedFontChoice>(choice).font_id);
}

}

const std::vector<FontPairing>& font_pairings()
{
    using enum FontFamily;
    static const std::vector<FontPairing> pairings = {
        {"CLARA", "Clara", "Sans en titulares y en texto. Neutra y muy legible en pantalla y en vídeo.",
         PLEX_SANS, PLEX_SANS},
        {"EDITORIAL", "Editorial",
         "Titulares con serifa y texto sans. Tono de revista científica sin perder legibilidad.", PLEX_SERIF,
         PLEX_SANS},
        {"ACADEMICA", "Académica",
         "Titulares sans y texto con serifa. Para láminas con lectura larga y congresos.", PLEX_SANS,
         PLEX_SERIF},
        {"CLASICA", "Clásica",
         "Serifa en todo. Sobria; funciona mejor en láminas que en subtítulos pequeños.", PLEX_SERIF,
         PLEX_SERIF},
        {"TECNICA", "Técnica", "Titulares monoespaciados y texto sans. Para datos, métodos y cifras.",
         PLEX_MONO, PLEX_SANS},
    };
    return pairings;
}

FontUsage font_usage(FontFormat format, FontEmbedding embedding, std::string_view missing_glyphs)
{
    if (format == FontFormat::WOFF2)
        return {
            .notes = {"WOFF2 es un formato web comprimido: queda guardada con su licencia, pero Vellamor no "
                      "puede incrustarla en PDF ni usarla en vídeo. Importa la versión TTF u OTF para "
                      "usarla en tus contenidos."}};
    FontUsage usage = {
        .selectable = true,
        .pdf = embedding != FontEmbedding::RESTRICTED,
        .video = true,
        .notes = {std::string(pdf_note(embedding)),
                  "En PPTX no se incrusta ninguna fuente: el archivo la nombra y el equipo que lo abra debe "
                  "tenerla instalada.",
                  "En Láminas todavía se sustituye por IBM Plex Sans; en subtítulos y rótulos de vídeo sí se "
                  "usa."}};
    if (!missing_glyphs.empty()) {
        std::string signs;
        for (const char32_t sign : text::to_characters(missing_glyphs))
            signs += (signs.empty() ? "" : " ") + text::from_characters({&sign, 1});
        usage.notes.push_back(
            fmt::format("Le faltan caracteres del español: {}. Esos signos se verán con otra "
                        "fuente o no se verán.",
                        signs));
    }
    return usage;
}

std::vector<ImportedFont> list_fonts(Queries& database)
{
    std::vector<ImportedFont> fonts;
    for (FontRow& row : database.query<FontRow>("SELECT * FROM brand_fonts ORDER BY family, weight, italic"))
        fonts.push_back(to_font(std::move(row)));
    return fonts;
}

std::optional<ImportedFont> find_font(Queries& database, std::string_view column, const std::string& value)
{
    auto row =
        database.query_first<FontRow>(fmt::format("SELECT * FROM brand_fonts WHERE {} = ?", column), value);
    return row ? std::optional(to_font(*std::move(row))) : std::nullopt;
}

ImportedFont get_font(Queries& database, const std::string& id)
{
    if (auto font = find_font(database, "id", id))
        return *std::move(font);
    throw AppError(ErrorCode::NOT_FOUND, "La tipografía elegida ya no está entre las importadas.")
        .with_recovery("Elige otra tipografía o vuelve a importarla.");
}

KitFonts fonts_of(AppContext& context, const Typography& typography)
{
    UsedFont heading = font_of(context, typography.heading, FontRole::HEADING);
    return {std::move(heading), font_of(context, typography.body, FontRole::BODY)};
}

// By their ids, under which they come back when somebody imports them again.
static const std::string REMOVED_FONTS = "brand.removed_fonts";
using Names = std::map<std::string, std::string>;

std::optional<std::string> missing_font(Queries& database, const FontChoice& choice)
{
    const auto* imported = std::get_if<ImportedFontChoice>(&choice);
    if (!imported)
        return std::nullopt;
    if (const auto font = find_font(database, "id", imported->font_id))
        return font->present ? std::nullopt : std::optional(font->display_name);
    const auto removed = settings::get_or_default(database, REMOVED_FONTS, Names());
    const auto name = removed.find(imported->font_id);
    return name == removed.end() ? "una que quitaste" : name->second;
}

void remember_removed_font(Transaction& transaction, const ImportedFont& font)
{
    auto removed = settings::get_or_default(transaction, REMOVED_FONTS, Names());
    removed[font.id] = font.display_name;
    settings::set(transaction, REMOVED_FONTS, removed);
}

bool uses(const Typography& typography, const std::string& font_id)
{
    return std::ranges::any_of(std::array{&typography.heading, &typography.body},
                               [&](const FontChoice* choice) {
                                   const auto* imported = std::get_if<ImportedFontChoice>(choice);
                                   return imported && imported->font_id == font_id;
                               });
}

}
