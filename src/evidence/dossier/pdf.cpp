#include "evidence/dossier/document.h"

#include "core/error.h"

#include <cairo-pdf.h>
#include <pango/pangocairo.h>

#if __has_feature(address_sanitizer)
// The system's library for fonts loses some bytes when it reads its settings.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig";
}
#endif

namespace vellamor::evidence
{

namespace
{

// A4, in points.
constexpr double WIDTH = 595;
constexpr double HEIGHT = 842;
constexpr double MARGIN = 56;
constexpr double LOWEST_LINE = HEIGHT - 72;
constexpr double FOOTER = HEIGHT - 34;

struct Style {
    double size = 0;
    bool is_bold = false;
    double indent = 0;
    double before = 0;
    double after = 0;
};

const Style& style_of(BlockKind kind)
{
    static constexpr Style STYLES[] = {{.size = 16, .is_bold = true, .after = 8},
                                       {.size = 12, .is_bold = true, .before = 12, .after = 4},
                                       {.size = 10, .before = 3, .after = 1},
                                       {.size = 8.5, .indent = 12, .before = 1, .after = 1},
                                       {.size = 9, .indent = 24, .before = 1, .after = 2}};
    return entry_of(STYLES, kind);
}

struct Release {
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }

    void operator()(cairo_t* drawing) const { cairo_destroy(drawing); }

    void operator()(PangoLayout* layout) const { g_object_unref(layout); }

    void operator()(PangoFontMap* fonts) const { g_object_unref(fonts); }

    void operator()(PangoContext* letters) const { g_object_unref(letters); }

    void operator()(PangoFontDescription* font) const { pango_font_description_free(font); }

    void operator()(cairo_font_options_t* options) const { cairo_font_options_destroy(options); }
};
template <class T>
using Owned = std::unique_ptr<T, Release>;

cairo_status_t append(void* bytes, const unsigned char* data, unsigned size)
{
    static_cast<std::string*>(bytes)->append(reinterpret_cast<const char*>(data), size);
    return CAIRO_STATUS_SUCCESS;
}

class Pdf
{
public:
    Pdf(const std::string& title, const std::string& made_at)
        : surface(cairo_pdf_surface_create_for_stream(append, &bytes, WIDTH, HEIGHT)),
          drawing(cairo_create(surface.get())), fonts(pango_cairo_font_map_new()),
          letters(pango_font_map_create_context(fonts.get()))
    {
        // They stand where they belong on paper, and not on the pixels of a screen.
        const Owned<cairo_font_options_t> options(cairo_font_options_create());
        cairo_font_options_set_hint_style(options.get(), CAIRO_HINT_STYLE_NONE);
        cairo_font_options_set_hint_metrics(options.get(), CAIRO_HINT_METRICS_OFF);
        pango_cairo_context_set_font_options(letters.get(), options.get());
        pango_context_set_round_glyph_positions(letters.get(), false);
        pango_context_set_language(letters.get(), pango_language_from_string("es"));
        cairo_pdf_surface_set_metadata(surface.get(), CAIRO_PDF_METADATA_TITLE, title.c_str());
        cairo_pdf_surface_set_metadata(surface.get(), CAIRO_PDF_METADATA_CREATOR, "Vellamor");
        // It takes no fractions of a second.
        cairo_pdf_surface_set_metadata(surface.get(), CAIRO_PDF_METADATA_CREATE_DATE,
                                       (made_at.substr(0, made_at.find_first_of(".Z")) + "Z").c_str());
    }

    void add(const DossierBlock& block, bool leads_to_next)
    {
        const Style& style = style_of(block.kind);
        const double line_height = 1.38 * style.size;
        PangoLayout* const layout = lay_out(block.text, style);
        pen += style.before;
        // Short paragraphs stay together, with the first lines of what they lead to.
        const int lines = std::min(pango_layout_get_line_count(layout), 3) + (leads_to_next ? 2 : 0);
        if (pen + lines * line_height > LOWEST_LINE)
            turn_page();
        for (GSList* line = pango_layout_get_lines_readonly(layout); line; line = line->next) {
            if (pen + line_height > LOWEST_LINE)
                turn_page();
            pen += line_height;
            pages.back().push_back({static_cast<PangoLayoutLine*>(line->data), MARGIN + style.indent, pen});
        }
        pen += style.after;
    }

    std::string finish()
    {
        for (std::size_t page = 0; page < pages.size(); ++page) {
            for (const Line& line : pages[page])
                draw(line);
            PangoLayout* const footer = lay_out(
                fmt::format("Vellamor · Dossier de evidencia · página {} de {}", page + 1, pages.size()),
                {.size = 8});
            draw({pango_layout_get_line_readonly(footer, 0), MARGIN, FOOTER});
            cairo_show_page(drawing.get());
        }
        cairo_surface_finish(surface.get());
        if (const cairo_status_t status = cairo_surface_status(surface.get()); status != CAIRO_STATUS_SUCCESS)
            throw AppError::internal(fmt::format("PDF: {}", cairo_status_to_string(status)));
        return std::move(bytes);
    }

private:
    // At its baseline, from the upper left corner.
    struct Line {
        PangoLayoutLine* words = nullptr;
        double x = 0;
        double y = 0;
    };

    PangoLayout* lay_out(const std::string& text, const Style& style)
    {
        PangoLayout* const layout = layouts.emplace_back(pango_layout_new(letters.get())).get();
        const Owned<PangoFontDescription> font(pango_font_description_from_string(
            style.is_bold ? "Helvetica,Arial,sans-serif bold" : "Helvetica,Arial,sans-serif"));
        pango_font_description_set_absolute_size(font.get(), style.size * PANGO_SCALE);
        pango_layout_set_font_description(layout, font.get());
        pango_layout_set_width(layout, static_cast<int>((WIDTH - 2 * MARGIN - style.indent) * PANGO_SCALE));
        pango_layout_set_wrap(layout, PANGO_WRAP_WORD_CHAR);
        pango_layout_set_text(layout, text.data(), static_cast<int>(text.size()));
        return layout;
    }

    void draw(const Line& line)
    {
        cairo_move_to(drawing.get(), line.x, line.y);
        pango_cairo_show_layout_line(drawing.get(), line.words);
    }

    void turn_page()
    {
        pages.emplace_back();
        pen = MARGIN;
    }

    std::string bytes;
    const Owned<cairo_surface_t> surface;
    const Owned<cairo_t> drawing;
    // Of its own: those that all share are never given back.
    const Owned<PangoFontMap> fonts;
    const Owned<PangoContext> letters;
    // They own the lines.
    std::vector<Owned<PangoLayout>> layouts;
    std::vector<std::vector<Line>> pages = std::vector<std::vector<Line>>(1);
    double pen = MARGIN;
};

}

std::string to_pdf(const std::vector<DossierBlock>& blocks, const std::string& title,
                   const std::string& made_at)
{
    Pdf pdf(title, made_at);
    for (std::size_t index = 0; index < blocks.size(); ++index)
        pdf.add(blocks[index], leads_to_next(blocks, index));
    return pdf.finish();
}

}
