#pragma once

#include "core/describe.h"

namespace vellamor
{

CHOICE(TextAlign, LEFT, CENTER, RIGHT)
CHOICE(CalloutTone, ACCENT, NEUTRAL)
CHOICE(FigureFit, CONTAIN, COVER)
CHOICE(ChartKind, BAR, HORIZONTAL_BAR, LINE)
CHOICE(ShapeKind, RECTANGLE, ELLIPSE, LINE)

// Without a colour the text takes the theme's. A text that shrinks does so until it fits, down to 60 %.
struct TextStyle {
    double size = 0;
    bool bold = false;
    TextAlign align{};
    std::optional<std::string> color;
    bool shrink = false;
};
RECORD(TextStyle, size, bold, align, color, shrink)

struct TitleElement {
    std::string text;
    TextStyle style;
};
RECORD(TitleElement, text, style)

struct TextElement {
    std::string text;
    TextStyle style;
};
RECORD(TextElement, text, style)

struct BulletsElement {
    std::vector<std::string> items;
    bool ordered = false;
    TextStyle style;
};
RECORD(BulletsElement, items, ordered, style)

struct FigureElement {
    std::optional<std::string> image_id;
    std::optional<std::string> image_path;
    std::string alt;
    std::string caption;
    FigureFit fit{};
};
RECORD(FigureElement, image_id, image_path, alt, caption, fit)

struct TableElement {
    bool header = false;
    std::vector<std::vector<std::string>> rows;
    std::string caption;
    TextStyle style;
};
RECORD(TableElement, header, rows, caption, style)

struct QuoteElement {
    std::string text;
    std::string attribution;
    std::optional<std::string> source_id;
    TextStyle style;
};
RECORD(QuoteElement, text, attribution, source_id, style)

// One value for each category; a missing one stays a gap.
struct ChartSeries {
    std::string name;
    std::vector<std::optional<double>> values;
};
RECORD(ChartSeries, name, values)

struct ChartElement {
    ChartKind chart{};
    std::string title;
    std::vector<std::string> categories;
    std::vector<ChartSeries> series;
    std::string unit;
    std::string data_source_note;
    std::optional<std::string> source_id;
    TextStyle style;
};
RECORD(ChartElement, chart, title, categories, series, unit, data_source_note, source_id, style)

struct CalloutElement {
    std::string label;
    std::string text;
    CalloutTone tone{};
    TextStyle style;
};
RECORD(CalloutElement, label, text, tone, style)

struct BibliographyElement {
    std::string title;
    std::vector<std::string> source_ids;
    TextStyle style;
};
RECORD(BibliographyElement, title, source_ids, style)

// The author's conflicts of interest: all of them, or those named.
struct ConflictsElement {
    std::string title;
    bool include_all = true;
    std::vector<std::string> conflict_ids;
    TextStyle style;
};
RECORD(ConflictsElement, title, include_all, conflict_ids, style)

struct ShapeElement {
    ShapeKind shape{};
    std::optional<std::string> fill;
    std::optional<std::string> stroke;
    double stroke_width = 0;
};
RECORD(ShapeElement, shape, fill, stroke, stroke_width)

VARIANT(ElementContent, "type", (TITLE, TitleElement), (TEXT, TextElement), (BULLETS, BulletsElement),
        (FIGURE, FigureElement), (TABLE, TableElement), (QUOTE, QuoteElement), (CHART, ChartElement),
        (CALLOUT, CalloutElement), (BIBLIOGRAPHY, BibliographyElement), (COI, ConflictsElement),
        (SHAPE, ShapeElement))

}
