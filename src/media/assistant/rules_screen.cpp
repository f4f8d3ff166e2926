/*
 * Judges proposals to highlight or to frame something on the recorded screen. The reference in the
 * operation, to a read element or to a click, is resolved into a region and the window of
 * recording time in which it may be shown. The requested range is then mapped from the piece to
 * the recording and must fit that window, and the region must have a useful size. Highlights and
 * framings are kept in separate lists of the review, and each accepted one is added so that later
 * proposals of its kind can't overlap it.
 */
#include "domain/time_ranges.h"
#include "media/assistant/apply.h"
#include "media/assistant/reviewing.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::media
{

namespace
{

// What an operation points at on the recorded screen.
struct Target {
    // In fractions of the screen, from 0 to 1, as the limits in check_size assume.
    NormRect region;
    // Empty when a click landed on no known element.
    std::string text;
    std::string name;
    // In the recording.
    TimeRange visible;
};

// A fixed box centred on the click and pushed inwards at the borders without shrinking. For a
// click at x = 0.95 the left side would be 0.86; it is held at 0.82, so that the box ends at 1.
NormRect around(const ScreenClick& click)
{
    constexpr double WIDTH = 0.18;
    constexpr double HEIGHT = 0.1;
    return {std::clamp(click.x - WIDTH / 2, 0.0, 1 - WIDTH),
            std::clamp(click.y - HEIGHT / 2, 0.0, 1 - HEIGHT), WIDTH, HEIGHT};
}

Target element_named(const ScreenMap& screen, const std::string& name)
{
    const auto element = std::ranges::find(screen.elements, name, &ScreenElement::id);
    if (element == screen.elements.end())
        throw Refusal{
            "UNKNOWN_REGION",
            fmt::format("El asistente señala algo que no se ha leído en la pantalla («{}»).", name)};
    if (element->sensitive)
        throw Refusal{"REGION_SENSITIVE",
                      "Ese texto de la pantalla parece un dato personal: no se propone resaltarlo."};
    // The window opens 1.5 s before the element is first seen and closes 3 s after it is last
    // seen.
    return {element->rect,
            element->text,
            element->id,
            {element->first_seen_ns - 1'500 * MILLISECOND, element->last_seen_ns + 3 * SECOND}};
}

Target click_named(const ScreenMap& screen, const std::string& name)
{
    const auto click = std::ranges::find(screen.clicks, name, &ScreenClick::id);
    if (click == screen.clicks.end())
        throw Refusal{"UNKNOWN_REGION", fmt::format("«{}» no es un clic registrado.", name)};
    // The element under the click is looked up even though the click was named, so that personal
    // data can't be highlighted by way of a click.
    const ScreenElement* element = element_at(screen.elements, *click);
    if (element && element->sensitive)
        throw Refusal{"REGION_SENSITIVE",
                      "El texto pulsado parece un dato personal: no se propone resaltarlo."};
    // Without an element there is only the box around the click and no text. The window is tied to
    // the click itself, from 3 s before it to 6 s after it.
    return {element ? element->rect : around(*click),
            element ? element->text : "",
            click->id,
            {click->at_ns - 3 * SECOND, click->at_ns + 6 * SECOND}};
}

Target target_of(const KnownPiece& piece, const Operation& operation)
{
    if (!piece.has_screen)
        throw Refusal{"NO_SCREEN", "La pieza no tiene pista de pantalla."};
    // An element wins over a click when the operation names both.
    if (operation.element_ref)
        return element_named(piece.screen, clean(operation.element_ref, 20));
    if (operation.click_ref)
        return click_named(piece.screen, clean(operation.click_ref, 20));
    throw Refusal{"UNKNOWN_REGION", "La propuesta no señala ningún texto de la pantalla ni ningún clic."};
}

// Returns the range in piece and recording time, or throws if the target can't be shown during it.
Span span_of(const Reviewing& review, const Operation& operation, const Target& target)
{
    const TimeRange range = range_of(review.duration, operation, Length::NEEDED);
    const std::int64_t length = ranges::length(range);
    if (length < 1'200 * MILLISECOND || length > 10 * SECOND)
        throw Refusal{"INVALID_PARAMS", "Un resaltado o un encuadre dura entre 1,2 y 10 segundos."};
    const auto start = edge_in_recording(review.piece.stretches, range.start_ns);
    const auto end = end_in_recording(review.piece.stretches, range.end_ns);
    if (!start || !end)
        throw Refusal{"TIME_OUT_OF_RANGE", "El intervalo no cae sobre material de la pieza."};
    // Compared in recording time, like the window. The end has one more second of grace, the start
    // has none: for a click at 20 s the window is 17 to 26 s, so the range may start at 17 s and
    // end as late as 27 s.
    if (*end > target.visible.end_ns + SECOND || *start < target.visible.start_ns || *end <= *start)
        throw Refusal{"REGION_OUT_OF_TIME",
                      fmt::format("Entre {} y {} ese elemento no está en pantalla (o el clic queda lejos).",
                                  clock(range.start_ns), clock(range.end_ns))};
    return {range, {*start, *end}};
}

void check_size(const NormRect& region)
{
    const auto [x, y, width, height] = region;
    // The area has its own minimum because both sides can pass and still give a speck: 0.008 by
    // 0.012 is about 0.0001, under the 0.0002 required.
    if (height < 0.008 || width < 0.012 || width * height < 0.0002)
        throw Refusal{"REGION_SIZE", "La región es demasiado pequeña para resaltarla con seguridad."};
    // Here too the area can refuse what the sides allow: 0.8 by 0.8 covers 0.64 of the screen.
    if (height > 0.9 || width > 0.95 || width * height > 0.6)
        throw Refusal{"REGION_SIZE", "La región ocupa casi toda la pantalla: resaltarla no aporta nada."};
}

bool overlaps_any(const std::vector<TimeRange>& ranges, const TimeRange& range)
{
    return std::ranges::any_of(ranges, [&](const TimeRange& other) { return ranges::overlap(other, range); });
}

std::string label_of(const Target& target)
{
    return target.text.empty() ? "la zona del clic" : quote(target.text);
}

}

AssistantProposal check_highlight(Reviewing& review, const Operation& operation)
{
    const Target target = target_of(review.piece, operation);
    const Span span = span_of(review, operation, target);
    check_size(target.region);
    // Overlap is measured in piece time, where the viewer would see both at once.
    if (overlaps_any(review.highlights, span.piece))
        throw Refusal{"REGION_DENSITY", "Ya hay otro resaltado en ese tramo."};

    // Added only after the last check, so a refused highlight doesn't block later ones.
    review.highlights.push_back(span.piece);
    const bool focus = operation.focus.value_or(false);
    return propose(operation, span,
                   fmt::format("{} {} en {}", focus ? "Foco sobre" : "Resaltar", label_of(target),
                               clock(span.piece.start_ns)),
                   RegionHighlightParams{target.region, focus, target.text, target.name});
}

AssistantProposal check_section_frame(Reviewing& review, const Operation& operation)
{
    const Target target = target_of(review.piece, operation);
    const Span span = span_of(review, operation, target);
    check_size(target.region);
    // This list also holds the emphasis zooms accepted by check_zoom. Only a real overlap is
    // refused here, while check_zoom also asks for 6 s of distance.
    if (overlaps_any(review.zooms, span.piece))
        throw Refusal{"ZOOM_DENSITY", "Ya hay un zoom en ese tramo."};

    review.zooms.push_back(span.piece);
    return propose(operation, span,
                   fmt::format("Encuadrar {} en {}", label_of(target), clock(span.piece.start_ns)),
                   SectionFrameParams{target.region, framing_scale(target.region), target.text, target.name});
}

}
