/*
 * Writes an edit or a deck as one fixed text, whose hash stands for what was signed. Each record
 * has a form, or members_in if it is one of several kinds, that takes it apart and names its
 * members by hand; tagged puts the kind before them. Plain values go through to_json, lists and
 * optional values through templates. Names, their order and the way missing values are written all
 * enter the hash, so changing any of them changes the hash of things that are themselves
 * unchanged. signed_form gives the text, first_signed_hash hashes it as it is, and signed_hash
 * first replaces what depends on where pictures are kept.
 */
#include "domain/leaving/signed_form.h"

#include "core/hash.h"
#include "core/json.h"

#include <fmt/format.h>

namespace vellamor
{

// Takes whatever has no closer form below, such as strings and numbers. A new record without its
// own form may end up here too, and its signed text then follows to_json.
template <class T>
static std::string form(const T& value)
{
    return to_json(value);
}

// Declared before its body because the templates below have to see it. For a list of std::string,
// the compiler doesn't look into this namespace again later, and would take the general form
// above.
template <class T>
static std::string form(const std::vector<T>& values);

// A missing value is written as null and its name stays, so missing and empty differ.
template <class T>
static std::string form(const std::optional<T>& value)
{
    return value ? form(*value) : "null";
}

// "name":value for each, in this order.
template <class... Values>
static std::string members(const std::array<std::string_view, sizeof...(Values)>& names,
                           const Values&... values)
{
    // Names and values are paired by position alone, so both lists have to be in the same order.
    std::string text;
    // The comma fold runs from left to right, so each value meets its own name. The first finds
    // the text empty and gets no comma before it.
    std::size_t index = 0;
    ((text += fmt::format("{}\"{}\":{}", text.empty() ? "" : ",", names[index++], form(values))), ...);
    return text;
}

// Doubled braces are how fmt writes one, so the members end up inside a single pair.
template <class... Values>
static std::string object(const std::array<std::string_view, sizeof...(Values)>& names,
                          const Values&... values)
{
    return fmt::format("{{{}}}", members(names, values...));
}

// Writes the kind next to the members, not around them: {"type":"...","label":"..."}. Content
// without members gives the type alone, with no comma after it.
template <class Variant>
static std::string tagged(const Variant& value)
{
    // The null pointer is there for its type, which picks the list of alternatives. That list has
    // to be in the order of the variant, as the index of the variant is used in it.
    const std::string_view tag = alternatives_of(static_cast<const Variant*>(nullptr))[value.index()].tag;
    const std::string own = std::visit([](const auto& content) { return members_in(content); }, value);
    return fmt::format(R"({{"type":"{}"{}{}}})", tag, own.empty() ? "" : ",", own);
}

// Times 5 and 9 give {"start_ns":5,"end_ns":9}. Here and below, taking a record apart needs a name
// for every member, so a new member doesn't compile until somebody decides here whether it is
// signed.
static std::string form(const TimeRange& range)
{
    const auto& [start_ns, end_ns] = range;
    return object({"start_ns", "end_ns"}, start_ns, end_ns);
}

static std::string form(const NormRect& rect)
{
    const auto& [x, y, w, h] = rect;
    return object({"x", "y", "w", "h"}, x, y, w, h);
}

static std::string form(const Keyframe& key)
{
    const auto& [at_ns, value, easing] = key;
    return object({"at_ns", "value", "easing"}, at_ns, value, easing);
}

static std::string members_in(const MediaItem& item)
{
    const auto& [session_id, track_id, source, crop, placement, shape, gain_db, muted] = item;
    return members({"session_id", "track_id", "source", "crop", "placement", "shape", "gain_db", "muted"},
                   session_id, track_id, source, crop, placement, shape, gain_db, muted);
}

// What it shows, not what the program knows of it.
static std::string members_in(const SubtitleItem& item)
{
    // All three have to be named to take the item apart, but the text alone is signed. Settling a
    // review or changing what was heard leaves the signature as it is.
    const auto& [text, heard, needs_manual_review] = item;
    return members({"text"}, text);
}

static std::string members_in(const TitleItem& item)
{
    const auto& [text, subtitle, style] = item;
    return members({"text", "subtitle", "style"}, text, subtitle, style);
}

static std::string members_in(const CitationItem& item)
{
    const auto& [source_id, claim_id, label] = item;
    return members({"source_id", "claim_id", "label"}, source_id, claim_id, label);
}

// The track is added only if there is one. Written as null, it would change the hash of every mask
// without a track. more_finding_ids stays out, so further findings under the same mask don't touch
// the signature.
static std::string members_in(const MaskItem& item)
{
    // Of the findings that it hides, the first names it.
    const auto& [effect, x, y, w, h, strength, needs_manual_review, privacy_finding_id, more_finding_ids,
                 track_id] = item;
    const std::string text =
        members({"effect", "x", "y", "w", "h", "strength", "needs_manual_review", "privacy_finding_id"},
                effect, x, y, w, h, strength, needs_manual_review, privacy_finding_id);
    // Earlier masks had none.
    return track_id ? text + "," + members({"track_id"}, track_id) : text;
}

static std::string members_in(const ZoomItem& item)
{
    // auto is a word of the language, hence the underscore here, while the signed name goes
    // without it.
    const auto& [scale, center_x, center_y, auto_, needs_manual_review] = item;
    return members({"scale", "center_x", "center_y", "auto", "needs_manual_review"}, scale, center_x,
                   center_y, auto_, needs_manual_review);
}

static std::string members_in(const TransitionItem& item)
{
    const auto& [style, duration_ms] = item;
    return members({"style", "duration_ms"}, style, duration_ms);
}

static std::string members_in(const SubtitleEmphasisItem& item)
{
    const auto& [words] = item;
    return members({"words"}, words);
}

static std::string members_in(const RegionHighlightItem& item)
{
    const auto& [x, y, w, h, focus, dim_opacity, color, needs_manual_review] = item;
    return members({"x", "y", "w", "h", "focus", "dim_opacity", "color", "needs_manual_review"}, x, y, w, h,
                   focus, dim_opacity, color, needs_manual_review);
}

static std::string members_in(const CursorHighlightItem& item)
{
    const auto& [radius_rel, color] = item;
    return members({"radius_rel", "color"}, radius_rel, color);
}

static std::string members_in(const ImageItem& item)
{
    const auto& [asset_id, placement, opacity] = item;
    return members({"asset_id", "placement", "opacity"}, asset_id, placement, opacity);
}

static std::string members_in(const MarkerItem& item)
{
    const auto& [label] = item;
    return members({"label"}, label);
}

// Without this, the general form would take the variant and the members chosen above would not be
// used.
static std::string form(const EdlItemKind& kind)
{
    return tagged(kind);
}

// An item that is switched off is still written, with its state, so switching it changes the hash.
static std::string form(const EdlItem& item)
{
    const auto& [id, timeline, kind, enabled] = item;
    return object({"id", "timeline", "kind", "enabled"}, id, timeline, kind, enabled);
}

// Items are written in the order in which the track holds them, so the same items in another order
// give another hash.
static std::string form(const EdlTrack& track)
{
    const auto& [id, kind, name, items, muted, locked, hidden] = track;
    return object({"id", "kind", "name", "items", "muted", "locked", "hidden"}, id, kind, name, items, muted,
                  locked, hidden);
}

static std::string form(const Insets& insets)
{
    const auto& [top, right, bottom, left] = insets;
    return object({"top", "right", "bottom", "left"}, top, right, bottom, left);
}

static std::string form(const SlideFormat& format)
{
    const auto& [id, label, kind, width, height, safe, safe_note] = format;
    return object({"id", "label", "kind", "width", "height", "safe", "safe_note"}, id, label, kind, width,
                  height, safe, safe_note);
}

// logo_path is written as it comes. signed_hash has put something in its place by then,
// first_signed_hash has not.
static std::string form(const DeckTheme& theme)
{
    const auto& [id, name, background, surface, text, muted, accent, accent_text, heading_font, body_font,
                 logo_path, show_logo, show_page_number, footer_text] = theme;
    return object({"id", "name", "background", "surface", "text", "muted", "accent", "accent_text",
                   "heading_font", "body_font", "logo_path", "show_logo", "show_page_number", "footer_text"},
                  id, name, background, surface, text, muted, accent, accent_text, heading_font, body_font,
                  logo_path, show_logo, show_page_number, footer_text);
}

static std::string form(const TextStyle& style)
{
    const auto& [size, bold, align, color, shrink] = style;
    return object({"size", "bold", "align", "color", "shrink"}, size, bold, align, color, shrink);
}

static std::string form(const ChartSeries& series)
{
    const auto& [name, values] = series;
    return object({"name", "values"}, name, values);
}

static std::string members_in(const TitleElement& element)
{
    const auto& [text, style] = element;
    return members({"text", "style"}, text, style);
}

// Has the same members as a title, so the type that tagged writes is what tells the two apart.
static std::string members_in(const TextElement& element)
{
    const auto& [text, style] = element;
    return members({"text", "style"}, text, style);
}

static std::string members_in(const BulletsElement& element)
{
    const auto& [items, ordered, style] = element;
    return members({"items", "ordered", "style"}, items, ordered, style);
}

// signed_hash empties image_id, which is then written as null, and replaces image_path.
static std::string members_in(const FigureElement& element)
{
    const auto& [image_id, image_path, alt, caption, fit] = element;
    return members({"image_id", "image_path", "alt", "caption", "fit"}, image_id, image_path, alt, caption,
                   fit);
}

static std::string members_in(const TableElement& element)
{
    const auto& [header, rows, caption, style] = element;
    return members({"header", "rows", "caption", "style"}, header, rows, caption, style);
}

static std::string members_in(const QuoteElement& element)
{
    const auto& [text, attribution, source_id, style] = element;
    return members({"text", "attribution", "source_id", "style"}, text, attribution, source_id, style);
}

static std::string members_in(const ChartElement& element)
{
    const auto& [chart, title, categories, series, unit, data_source_note, source_id, style] = element;
    return members(
        {"chart", "title", "categories", "series", "unit", "data_source_note", "source_id", "style"}, chart,
        title, categories, series, unit, data_source_note, source_id, style);
}

static std::string members_in(const CalloutElement& element)
{
    const auto& [label, text, tone, style] = element;
    return members({"label", "text", "tone", "style"}, label, text, tone, style);
}

// Signs the ids of the sources, not what the library says of them.
static std::string members_in(const BibliographyElement& element)
{
    const auto& [title, source_ids, style] = element;
    return members({"title", "source_ids", "style"}, title, source_ids, style);
}

// Signs which interests are chosen, not their statements.
static std::string members_in(const ConflictsElement& element)
{
    const auto& [title, include_all, conflict_ids, style] = element;
    return members({"title", "include_all", "conflict_ids", "style"}, title, include_all, conflict_ids,
                   style);
}

static std::string members_in(const ShapeElement& element)
{
    const auto& [shape, fill, stroke, stroke_width] = element;
    return members({"shape", "fill", "stroke", "stroke_width"}, shape, fill, stroke, stroke_width);
}

// Does for slides what the form of EdlItemKind does for films.
static std::string form(const ElementContent& content)
{
    return tagged(content);
}

static std::string form(const SlideElement& element)
{
    const auto& [id, frame, content, locked] = element;
    return object({"id", "frame", "content", "locked"}, id, frame, content, locked);
}

// Notes and hidden slides are signed as well, so hiding a slide or rewording its notes changes the
// hash.
static std::string form(const Slide& slide)
{
    const auto& [id, name, background, elements, notes, hidden] = slide;
    return object({"id", "name", "background", "elements", "notes", "hidden"}, id, name, background, elements,
                  notes, hidden);
}

// Nothing but the bracket is there before the first value, so a length above 1 means that a comma
// is due. An empty list gives [].
template <class T>
static std::string form(const std::vector<T>& values)
{
    std::string text = "[";
    for (const T& value : values)
        text += fmt::format("{}{}", text.size() > 1 ? "," : "", form(value));
    return text + "]";
}

namespace leaving
{

// The parts have no names here and are told apart by position. Whatever else the edit holds beside
// these four doesn't count.
std::string signed_form(const EditDecisionList& edl)
{
    return fmt::format("[{},{},{},{}]", form(edl.id), form(edl.tracks), form(edl.aspect),
                       form(edl.burn_subtitles));
}

// As for an edit, position tells the six parts apart, so none may be moved or put in between.
std::string signed_form(const Deck& deck)
{
    return fmt::format("[{},{},{},{},{},{}]", form(deck.id), form(deck.title), form(deck.kind),
                       form(deck.format), form(deck.theme), form(deck.slides));
}

// Hashes the paths and ids of pictures as they stand, so a deck whose pictures have moved gets
// another hash, unlike with signed_hash.
std::string first_signed_hash(const Deck& deck)
{
    return sha256(signed_form(deck));
}

// Gives the same hash wherever the pictures of the deck are kept, as long as what they show is
// known by its own hash.
std::string signed_hash(Queries& database, const Deck& deck)
{
    // Changes are made to a copy, as the deck itself has to keep its paths.
    Deck known = deck;
    // Puts the hash stored for a picture in place of its path. If none is stored, the name of the
    // file remains: "a/b/logo.png" becomes "logo.png". A missing path stays missing.
    const auto name = [&](std::optional<std::string>& path) {
        if (path)
            path = database.query_first<std::string>("SELECT sha256 FROM deck_images WHERE path = ?", *path)
                       .value_or(std::filesystem::path(*path).filename().string());
    };
    name(known.theme.logo_path);
    for (Slide& slide : known.slides)
        for (SlideElement& element : slide.elements)
            if (auto* const figure = std::get_if<FigureElement>(&element.content)) {
                name(figure->image_path);
                // A copy in another project has its own.
                figure->image_id.reset();
            }
    // Has to come last, when every path and image id in the copy has been replaced.
    return sha256(signed_form(known));
}

}

}
