#include "slides/decks/catalogue.h"

namespace vellamor::slides
{

namespace
{

const std::string FOR_NETWORKS =
    "Margen prudente de diseño. Las redes cambian su interfaz: comprueba la pieza en "
    "la aplicación antes de publicar.";
const std::string FOR_STORIES = "Arriba y abajo se reserva más margen porque las aplicaciones superponen "
                                "controles. Comprueba la pieza en la aplicación antes de publicar.";
const std::string FOR_PROJECTORS = "Margen prudente para proyectores y pantallas que recortan los bordes.";

constexpr Insets CAROUSEL_INSETS = {0.06, 0.06, 0.06, 0.06};
constexpr Insets STORY_INSETS = {0.14, 0.06, 0.18, 0.06};
constexpr Insets SLIDE_INSETS = {0.05, 0.05, 0.05, 0.05};

struct Colours {
    std::string background;
    std::string surface;
    std::string text;
    std::string muted;
    std::string accent;
    std::string accent_text;
};

DeckTheme theme(std::string id, std::string name, const Colours& colours, FontFamily heading_font)
{
    return {.id = std::move(id),
            .name = std::move(name),
            .background = colours.background,
            .surface = colours.surface,
            .text = colours.text,
            .muted = colours.muted,
            .accent = colours.accent,
            .accent_text = colours.accent_text,
            .heading_font = heading_font,
            .body_font = FontFamily::PLEX_SANS,
            .show_page_number = true};
}

}

const std::vector<SlideFormat>& formats()
{
    using enum DeckKind;
    static const std::vector<SlideFormat> all = {
        {"CAROUSEL_4X5", "Carrusel vertical 4:5 · 1080 × 1350", CAROUSEL, 1080, 1350, CAROUSEL_INSETS,
         FOR_NETWORKS},
        {"CAROUSEL_1X1", "Carrusel cuadrado 1:1 · 1080 × 1080", CAROUSEL, 1080, 1080, CAROUSEL_INSETS,
         FOR_NETWORKS},
        {"STORY_9X16", "Vertical 9:16 · 1080 × 1920", CAROUSEL, 1080, 1920, STORY_INSETS, FOR_STORIES},
        {"SLIDES_16X9", "Diapositivas 16:9 · 1920 × 1080", SLIDES, 1920, 1080, SLIDE_INSETS, FOR_PROJECTORS},
        {"SLIDES_4X3", "Diapositivas 4:3 · 1440 × 1080", SLIDES, 1440, 1080, SLIDE_INSETS, FOR_PROJECTORS},
        {"SLIDES_16X10", "Diapositivas 16:10 · 1728 × 1080", SLIDES, 1728, 1080, SLIDE_INSETS,
         FOR_PROJECTORS},
    };
    return all;
}

const std::vector<DeckTheme>& themes()
{
    static const std::vector<DeckTheme> all = {
        theme("estudio", "Estudio (oscuro)",
              {"#101114", "#24272B", "#F4F4F2", "#B6BAC1", "#F4C542", "#1B1600"}, FontFamily::PLEX_SANS),
        theme("papel", "Papel (claro)", {"#F7F7F7", "#E7E8EA", "#16171A", "#4A4D55", "#16171A", "#F7F7F7"},
              FontFamily::PLEX_SANS),
        theme("congreso", "Congreso (serif)",
              {"#FFFFFF", "#EEF0F2", "#14161A", "#4A4D55", "#1F4E79", "#FFFFFF"}, FontFamily::PLEX_SERIF),
    };
    return all;
}

}
