#include "slides/decks/rules.h"

#include "core/error.h"
#include "core/text.h"
#include "slides/decks/catalogue.h"

#include <fmt/format.h>

#include <cmath>
#include <filesystem>
#include <set>

namespace vellamor::slides
{

namespace
{

constexpr std::size_t MOST_CHARACTERS = 20'000;
constexpr std::size_t MOST_BULLETS = 100;
constexpr std::size_t MOST_CELLS = 400;
constexpr std::size_t MOST_SERIES = 8;
constexpr std::size_t MOST_CATEGORIES = 60;
constexpr std::size_t MOST_POINTS = 400;
constexpr std::size_t MOST_NAMED = 200;

template <class... Values>
void require(bool holds, fmt::format_string<const Values&...> rule, const Values&... values)
{
    if (!holds)
        throw AppError::invalid_input(fmt::format("El mazo no es válido: {}.", fmt::format(rule, values...)));
}

// Nor is what is no number within anything.
bool is_within(double value, double least, double most)
{
    return value >= least && value <= most;
}

void check_text(std::string_view text, std::string_view label)
{
    require(text.size() <= MOST_CHARACTERS || text::length(text) <= MOST_CHARACTERS,
            "{} supera los {} caracteres", label, MOST_CHARACTERS);
}

void check_colour(const std::optional<std::string>& colour, std::string_view label)
{
    const bool is_colour =
        !colour || (colour->size() == 7 && colour->starts_with('#') &&
                    colour->find_first_not_of("0123456789abcdefABCDEF", 1) == colour->npos);
    require(is_colour, "el color de {} debe tener el formato #RRGGBB", label);
}

bool is_plain_path(const std::optional<std::string>& text)
{
    const std::filesystem::path path = text.value_or("/");
    return path.is_absolute() && std::ranges::find(path, "..") == path.end();
}

void check_style(const TextStyle& style)
{
    require(is_within(style.size, 6, 600), "el cuerpo de letra debe estar entre 6 y 600 px");
    check_colour(style.color, "texto");
}

void check(const TitleElement& title)
{
    check_text(title.text, "un texto");
    check_style(title.style);
}

void check(const TextElement& text)
{
    check_text(text.text, "un texto");
    check_style(text.style);
}

void check(const BulletsElement& bullets)
{
    require(bullets.items.size() <= MOST_BULLETS, "una lista supera las {} viñetas", MOST_BULLETS);
    for (const std::string& item : bullets.items)
        check_text(item, "una viñeta");
    check_style(bullets.style);
}

void check(const FigureElement& figure)
{
    check_text(figure.alt, "el texto alternativo");
    check_text(figure.caption, "el pie de figura");
    require(is_plain_path(figure.image_path), "la ruta de una imagen no es válida");
}

void check(const TableElement& table)
{
    std::size_t cells = 0;
    for (const auto& row : table.rows)
        cells += row.size();
    require(cells <= MOST_CELLS, "una tabla supera las {} celdas", MOST_CELLS);
    for (const auto& row : table.rows) {
        require(row.size() == table.rows.front().size(),
                "todas las filas de una tabla deben tener las mismas columnas");
        for (const std::string& cell : row)
            check_text(cell, "una celda");
    }
    check_text(table.caption, "el pie de tabla");
    check_style(table.style);
}

void check(const QuoteElement& quote)
{
    check_text(quote.text, "una cita");
    check_text(quote.attribution, "la atribución de una cita");
    check_style(quote.style);
}

void check(const ChartElement& chart)
{
    const std::size_t categories = chart.categories.size();
    require(chart.series.size() <= MOST_SERIES && categories <= MOST_CATEGORIES &&
                std::max<std::size_t>(chart.series.size(), 1) * categories <= MOST_POINTS,
            "un gráfico tiene demasiados datos (máx. {} categorías y {} series)", MOST_CATEGORIES,
            MOST_SERIES);
    for (const ChartSeries& series : chart.series) {
        require(series.values.size() == categories,
                "cada serie de un gráfico necesita un valor por categoría");
        require(std::ranges::all_of(series.values,
                                    [](const auto& value) { return std::isfinite(value.value_or(0)); }),
                "un gráfico contiene un valor no numérico");
        check_text(series.name, "el nombre de una serie");
    }
    for (const std::string& category : chart.categories)
        check_text(category, "una categoría");
    check_text(chart.title, "el título de un gráfico");
    check_text(chart.unit, "la unidad de un gráfico");
    check_text(chart.data_source_note, "la procedencia de los datos");
    check_style(chart.style);
}

void check(const CalloutElement& callout)
{
    check_text(callout.label, "una etiqueta");
    check_text(callout.text, "una llamada");
    check_style(callout.style);
}

void check(const BibliographyElement& bibliography)
{
    require(bibliography.source_ids.size() <= MOST_NAMED, "la bibliografía supera las {} referencias",
            MOST_NAMED);
    check_text(bibliography.title, "el título de la bibliografía");
    check_style(bibliography.style);
}

void check(const ConflictsElement& conflicts)
{
    require(conflicts.conflict_ids.size() <= MOST_NAMED, "demasiadas declaraciones de conflicto");
    check_text(conflicts.title, "el título de la declaración");
    check_style(conflicts.style);
}

void check(const ShapeElement& shape)
{
    check_colour(shape.fill, "relleno");
    check_colour(shape.stroke, "trazo");
    require(is_within(shape.stroke_width, 0, 200), "el grosor de trazo no es válido");
}

void check_frame(const NormRect& frame)
{
    require(is_within(frame.x, -1, 2) && is_within(frame.y, -1, 2) && frame.w > 0 && frame.w <= 2 &&
                frame.h > 0 && frame.h <= 2,
            "la posición o el tamaño de un componente no son válidos");
}

void check_format(const SlideFormat& format)
{
    require(is_within(format.width, 64, 8192) && is_within(format.height, 64, 8192),
            "el formato debe medir entre 64 y 8192 px por lado");
    for (const double inset : {format.safe.top, format.safe.right, format.safe.bottom, format.safe.left})
        require(is_within(inset, 0, 0.4), "la zona segura debe estar entre 0 y 0,4");
}

void check_theme(const DeckTheme& theme)
{
    check_colour(theme.background, "fondo");
    check_colour(theme.surface, "superficie");
    check_colour(theme.text, "texto");
    check_colour(theme.muted, "texto secundario");
    check_colour(theme.accent, "acento");
    check_colour(theme.accent_text, "texto sobre acento");
    check_text(theme.footer_text, "el pie");
    require(is_plain_path(theme.logo_path), "la ruta del logotipo no es válida");
}

}

void check_deck(const Deck& deck)
{
    require(deck.schema_version == 1, "versión de esquema {} no admitida", deck.schema_version);
    if (text::trim(deck.title).empty())
        throw AppError::invalid_input("El mazo necesita un título.");
    check_text(deck.title, "el título");
    check_format(deck.format);
    check_theme(deck.theme);
    require(deck.slides.size() <= MOST_SLIDES, "supera las {} láminas", MOST_SLIDES);
    std::set<std::string_view> ids;
    for (const Slide& slide : deck.slides) {
        require(ids.insert(slide.id).second, "hay identificadores de lámina repetidos");
        check_colour(slide.background, "fondo de lámina");
        check_text(slide.notes, "las notas");
        check_text(slide.name, "el nombre de una lámina");
        require(slide.elements.size() <= MOST_ELEMENTS, "una lámina supera los {} componentes",
                MOST_ELEMENTS);
        for (const SlideElement& element : slide.elements) {
            require(ids.insert(element.id).second, "hay identificadores de componente repetidos");
            check_frame(element.frame);
            std::visit([](const auto& content) { check(content); }, element.content);
        }
    }
}

}
