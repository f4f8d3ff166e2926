/*
 * Judges chapters, transitions, the lower third with the author's name, and emphasis zooms. Each
 * check validates the parameters, finds the place in the piece, compares it with what the review
 * has already accepted and only then records it and builds the proposal. The checks share state
 * through the review: an accepted chapter counts as a change of idea and so can make room for a
 * transition, which means that the order in which proposals are judged affects the result.
 */
#include "core/text.h"
#include "domain/time_ranges.h"
#include "media/assistant/reviewing.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

namespace vellamor::media
{

namespace
{

std::int64_t distance_to_nearest(const std::vector<std::int64_t>& times, std::int64_t time)
{
    // An empty list gives the maximum. Rules that ask for a minimum distance then pass, and those
    // that ask for something nearby fail.
    std::int64_t distance = std::numeric_limits<std::int64_t>::max();
    for (const std::int64_t other : times)
        distance = std::min(distance, std::abs(other - time));
    return distance;
}

// Where one idea ends and the next begins.
bool is_change_of_idea(const Reviewing& review, std::int64_t time)
{
    const KnownPiece& piece = review.piece;
    // The start and the end of the piece count as changes, so fades placed there pass this test.
    std::vector<std::int64_t> changes = {0, review.duration};
    // Topics are indexes into the sentences; the change is where that sentence starts.
    for (const std::size_t topic : piece.topics)
        changes.push_back(piece.sentences[topic].piece.start_ns);
    for (const PieceMarker& marker : piece.markers)
        changes.push_back(marker.at_ns);
    changes.insert(changes.end(), review.chapters.begin(), review.chapters.end());
    // The tolerance absorbs small differences between a marker set by hand and the start of a
    // sentence.
    return distance_to_nearest(changes, time) <= 400 * MILLISECOND;
}

}

AssistantProposal check_chapter(Reviewing& review, const Operation& operation)
{
    const std::string title = clean(operation.title, 200);
    if (text::length(title) < 3 || text::length(title) > 60)
        throw Refusal{"INVALID_PARAMS", "El título de un capítulo debe tener entre 3 y 60 caracteres."};
    const Anchor start = sentence_start_of(review, operation);
    // In a piece of less than 2 s the limit is negative, so no chapter fits.
    if (start.piece_ns > review.duration - 2 * SECOND)
        throw Refusal{"TIME_OUT_OF_RANGE",
                      "Un capítulo no puede empezar en los dos últimos segundos de la pieza."};
    if (const auto figures = unspoken_figures(review, title); !figures.empty())
        throw Refusal{"CHAPTER_NEW_FIGURE",
                      fmt::format("El título introduce cifras que no se dicen en la pieza: {}.",
                                  fmt::join(figures, ", "))};
    // Exactly 8 s apart is accepted, and so is the first chapter, since there is nothing to be
    // near to.
    if (distance_to_nearest(review.chapters, start.piece_ns) < 8 * SECOND)
        throw Refusal{"CHAPTER_DENSITY", "Ya hay un capítulo a menos de 8 segundos de este."};

    review.chapters.push_back(start.piece_ns);
    // The label's range lasts 2.5 s or until the piece ends: a chapter placed 2 s before the end
    // gets 2 s.
    const TimeRange shown = {start.piece_ns, std::min(review.duration, start.piece_ns + 2'500 * MILLISECOND)};
    return propose(operation, {shown, in_recording(review, shown, start.session_ns)},
                   fmt::format("Capítulo en {}: «{}»", clock(start.piece_ns), title),
                   ChapterParams{title, operation.show_label.value_or(false)});
}

AssistantProposal check_transition(Reviewing& review, const Operation& operation)
{
    const std::string wanted = operation.style.value_or("DIP_TO_BLACK");
    // The null pointer is only there to tell choices_of which enum is meant.
    const auto styles = choices_of(static_cast<const TransitionStyle*>(nullptr));
    const auto found = std::ranges::find(styles, std::string_view(wanted));
    if (found == styles.end())
        throw Refusal{"INVALID_PARAMS", fmt::format("«{}» no es un tipo de transición.", clean(wanted, 40))};
    // The position in the list becomes the enum value, so the choices must be in the same order as
    // the enumerators.
    const auto style = static_cast<TransitionStyle>(found - styles.begin());
    const double milliseconds = operation.duration_ms.value_or(300);
    // Written as a negated range so that NaN, for which both comparisons are false, is refused
    // too.
    if (!(milliseconds >= 100 && milliseconds <= 1000))
        throw Refusal{"INVALID_PARAMS", "Una transición debe durar entre 100 y 1000 milisegundos."};
    const auto [at, session_at] = sentence_start_of(review, operation);
    // Together, the next two checks allow FADE only at the edges and nothing but FADE there. An
    // operation without a style defaults to DIP_TO_BLACK and is therefore refused at an edge.
    const bool is_at_edge = at == 0 || at == review.duration;
    if (style == TransitionStyle::FADE && !is_at_edge)
        throw Refusal{"TRANSITION_FADE_POSITION",
                      "El fundido de entrada o salida solo se usa al inicio o al final de la pieza."};
    if (style != TransitionStyle::FADE && is_at_edge)
        throw Refusal{"TRANSITION_FADE_POSITION",
                      "Al inicio y al final de la pieza solo cabe un fundido de entrada o de salida."};
    if (!is_change_of_idea(review, at))
        throw Refusal{"TRANSITION_NOT_AT_TOPIC_CHANGE",
                      fmt::format("En {} no hay un cambio de idea (tema, capítulo o marcador): una "
                                  "transición ahí distrae.",
                                  clock(at))};
    // Measured against the cuts the piece already has, not those proposed in this review. A piece
    // without cuts gets the maximum distance and is refused.
    if (style == TransitionStyle::CROSSFADE && distance_to_nearest(review.piece.cuts, at) > 150 * MILLISECOND)
        throw Refusal{"CROSSFADE_NEEDS_CUT",
                      "El fundido cruzado une dos tramos: solo se propone donde ya hay un corte."};
    if (distance_to_nearest(review.transitions, at) < 6 * SECOND)
        throw Refusal{"TRANSITION_DENSITY", "Ya hay una transición a menos de 6 segundos de esta."};

    review.transitions.push_back(at);
    const auto duration_ms = static_cast<std::uint32_t>(std::lround(milliseconds));
    const std::int64_t length = duration_ms * MILLISECOND;
    // Centred on the change: 300 ms at 12 s run from 11.85 to 12.15 s, kept within the piece.
    TimeRange range = {std::max<std::int64_t>(0, at - length / 2),
                       std::min(review.duration, at + length / 2)};
    // A FADE doesn't keep this label, because it is accepted only at the edges, where the label is
    // replaced below.
    std::string_view label = style == TransitionStyle::CROSSFADE ? "Fundido cruzado" : "Fundido a negro";
    // At an edge there is nothing on the other side to centre on, so the whole length goes inside
    // the piece: 500 ms at the end of 60 s run from 59.5 to 60 s.
    if (at == 0) {
        range = {0, length};
        label = "Fundido de entrada";
    } else if (at == review.duration) {
        range = {at - length, at};
        label = "Fundido de salida";
    }
    // In the recording a transition is a point, so start and end are the same.
    return propose(operation, {range, {session_at, session_at}},
                   fmt::format("{} de {} ms en {}", label, duration_ms, clock(at)),
                   TransitionParams{style, duration_ms});
}

AssistantProposal check_lower_third(Reviewing& review, const Operation& operation)
{
    // The name comes from the piece and not from the operation, so the assistant can't put another
    // one on screen.
    const std::string& name = review.piece.author;
    if (name.empty())
        throw Refusal{"NO_BRAND_NAME",
                      "No hay nombre público en tu perfil de marca: complétalo para rotular con él."};
    if (review.has_lower_third)
        throw Refusal{"DUPLICATE", "La pieza ya tiene un rótulo inferior con el nombre."};
    // An empty range is accepted because the length is set below.
    const TimeRange wanted = range_of(review.duration, operation, Length::MAY_BE_NOTHING);
    if (wanted.start_ns > 15 * SECOND)
        throw Refusal{"TIME_OUT_OF_RANGE", "El rótulo con el nombre va en los primeros 15 segundos."};
    // A range of no length becomes 3 s and one of 9 s becomes 6 s.
    const std::int64_t length = std::clamp(ranges::length(wanted), 3 * SECOND, 6 * SECOND);
    // Moves the start back when the label wouldn't fit: in a piece of 10 s, 3 s wanted from 9 s
    // start at 7 s. If the piece is shorter than the label, it starts at 0 and is trimmed to the
    // duration.
    const std::int64_t start = std::min(wanted.start_ns, std::max<std::int64_t>(review.duration - length, 0));
    const auto session_start = edge_in_recording(review.piece.stretches, start);
    if (!session_start)
        throw Refusal{"TIME_OUT_OF_RANGE", "El rótulo no cae sobre material de la pieza."};

    review.has_lower_third = true;
    const TimeRange shown = {start, std::min(review.duration, start + length)};
    return propose(operation, {shown, in_recording(review, shown, *session_start)},
                   fmt::format("Rótulo inferior con tu nombre: {}", name),
                   LowerThirdParams{name, review.piece.author_subtitle});
}

AssistantProposal check_zoom(Reviewing& review, const Operation& operation)
{
    const double scale = operation.scale.value_or(1.15);
    // Refuses NaN as well, like the duration of a transition.
    if (!(scale >= 1.05 && scale <= 1.4))
        throw Refusal{"INVALID_PARAMS", "El zoom de énfasis debe estar entre 1,05× y 1,4×."};
    const Span span = words_of(review, operation);
    const std::int64_t length = ranges::length(span.piece);
    if (length < 1'500 * MILLISECOND || length > 10 * SECOND)
        throw Refusal{"INVALID_PARAMS", "Un zoom de énfasis dura entre 1,5 y 10 segundos."};
    // Widened on both sides to enforce the distance: a zoom from 20 to 23 s must find nothing
    // between 14 and 29 s. Framings from check_section_frame are in the same list and count too.
    const TimeRange around = {span.piece.start_ns - 6 * SECOND, span.piece.end_ns + 6 * SECOND};
    if (std::ranges::any_of(review.zooms,
                            [&](const TimeRange& zoom) { return ranges::overlap(zoom, around); }))
        throw Refusal{"ZOOM_DENSITY", "Ya hay un zoom en ese tramo o a menos de 6 segundos."};

    // Stores the span without the margin; storing the widened one would double the distance asked
    // of the next zoom.
    review.zooms.push_back(span.piece);
    return propose(operation, span,
                   fmt::format("Zoom de énfasis ({:.2f}×) en {}", scale, clock(span.piece.start_ns)),
                   ZoomEmphasisParams{scale});
}

}
