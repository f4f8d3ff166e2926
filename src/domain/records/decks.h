#pragma once

#include "domain/records/deck_elements.h"
#include "domain/records/frame.h"
#include "domain/records/visual_identity.h"

namespace vellamor
{

CHOICE(DeckKind, CAROUSEL, SLIDES)

struct SlideElement {
    std::string id;
    NormRect frame;
    ElementContent content;
    bool locked = false;
};
RECORD(SlideElement, id, frame, content, locked)

// The elements are painted, and read aloud, in their order.
struct Slide {
    std::string id;
    std::string name;
    std::optional<std::string> background;
    std::vector<SlideElement> elements;
    std::string notes;
    bool hidden = false;
};
RECORD(Slide, id, name, background, elements, notes, hidden)

// Fractions of the slide's height and width.
struct Insets {
    double top = 0;
    double right = 0;
    double bottom = 0;
    double left = 0;
};
RECORD(Insets, top, right, bottom, left)

// The size of the slides in pixels, and the area that stays clear of what apps lay over them.
struct SlideFormat {
    std::string id;
    std::string label;
    DeckKind kind{};
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    Insets safe;
    std::string safe_note;
};
RECORD(SlideFormat, id, label, kind, width, height, safe, safe_note)

struct DeckTheme {
    std::string id;
    std::string name;
    std::string background;
    std::string surface;
    std::string text;
    std::string muted;
    std::string accent;
    std::string accent_text;
    FontFamily heading_font{};
    FontFamily body_font{};
    std::optional<std::string> logo_path;
    bool show_logo = false;
    bool show_page_number = false;
    std::string footer_text;
};
RECORD(DeckTheme, id, name, background, surface, text, muted, accent, accent_text, heading_font, body_font,
       logo_path, show_logo, show_page_number, footer_text)

// A save carries the revision that was loaded and is refused when somebody else saved in between.
struct Deck {
    std::uint32_t schema_version = 1;
    std::string id;
    std::string project_id;
    std::string title;
    DeckKind kind{};
    SlideFormat format;
    DeckTheme theme;
    std::vector<Slide> slides;
    std::uint32_t revision = 1;
    std::optional<std::string> piece_id;
    std::string created_at;
    std::string updated_at;
};
RECORD(Deck, schema_version, id, project_id, title, kind, format, theme, slides, revision, LEFT_OUT(piece_id),
       created_at, updated_at)
DOCUMENT(Deck)

// A deck as it was when it was kept for others to begin with.
struct DeckTemplate {
    std::string id;
    std::string name;
    std::string description;
    DeckKind kind{};
    std::string format_id;
    std::uint32_t slide_count = 0;
    Deck data;
    std::string created_at;
    std::string updated_at;
};
RECORD(DeckTemplate, id, name, description, kind, format_id, slide_count, data, created_at, updated_at)
DOCUMENT(DeckTemplate)

// Who can see a picture doesn't see its description.
enum class TextRole { STATEMENT, LABEL, DESCRIPTION };

// What an element says, in the order in which it is read.
struct ElementText {
    std::string_view text;
    TextRole role = TextRole::STATEMENT;
};

std::vector<ElementText> texts_of(const ElementContent& content);
// The sources that it names.
std::vector<std::string> cited_by(const ElementContent& content);

// Every text but the names of the slides, hidden ones included, each on a line of its own.
std::string plain_text(const Deck& deck);

}
