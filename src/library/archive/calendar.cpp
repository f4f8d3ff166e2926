/*
 * Gathers pieces, postponed ideas and health days between two dates into one list sorted by day.
 * asked_calendar turns the texts of a request into days and limits the span, then hands over to
 * calendar, which does not check the span itself.
 */
#include "library/archive/calendar.h"

#include "core/store/store.h"
#include "domain/calendar_date.h"
#include "domain/records/ideas.h"
#include "library/health_days.h"

#include <algorithm>

namespace vellamor::library
{

namespace
{

// Measured from the first day to the last, so 800 days apart still passes and 801 does not.
constexpr std::chrono::days LONGEST{800};

}

std::vector<CalendarEntry> asked_calendar(AppContext& context, const CalendarArgs& args)
{
    const auto from = parse_date(args.from);
    if (!from)
        throw AppError::invalid_input("Fecha inicial no válida.");
    const auto to = parse_date(args.to);
    if (!to)
        throw AppError::invalid_input("Fecha final no válida.");
    // Equal days pass and give a calendar of one day.
    if (*to < *from || *to - *from > LONGEST)
        throw AppError::invalid_input("El intervalo del calendario no es válido.");
    return calendar(context, *from, *to);
}

std::vector<CalendarEntry> calendar(AppContext& context, std::chrono::sys_days from, std::chrono::sys_days to)
{
    // SQL compares these as text, so format_date has to write dates whose text order is their
    // order in time.
    const std::string first = format_date(from);
    const std::string last = format_date(to);
    std::vector<CalendarEntry> entries;
    // BETWEEN is not true for NULL, so a piece found here has a date to dereference.
    for (const ContentPiece& piece : store::list_where<ContentPiece>(
             context, "scheduled_for BETWEEN ? AND ? ORDER BY updated_at DESC, id DESC", first, last))
        entries.push_back({.date = *piece.scheduled_for,
                           .entry_type = "piece",
                           .id = piece.id,
                           .title = piece.title,
                           .status = piece.status,
                           .review_status = piece.review_status,
                           .kind = piece.kind,
                           .project_id = piece.project_id});
    // A date left in an idea whose status is no longer POSTPONED is ignored.
    for (const Idea& idea : store::list_where<Idea>(
             context,
             "status = 'POSTPONED' AND data ->> 'postponed_until' BETWEEN ? AND ? ORDER BY updated_at DESC, "
             "id DESC",
             first, last))
        entries.push_back({.date = *idea.postponed_until,
                           .entry_type = "idea",
                           .id = idea.id,
                           .title = idea.title,
                           .kind = idea.suggested_kind});
    for (const auto& [day, health_day] : health_days_between(from, to))
        entries.push_back({.date = format_date(day),
                           .entry_type = "health_day",
                           .id = health_day->slug,
                           .title = health_day->name,
                           .source_url = health_day->source_url});
    // Stable, so that entries with the same day and title keep the order in which they were added:
    // pieces, ideas, health days.
    std::ranges::stable_sort(entries, {},
                             [](const CalendarEntry& entry) { return std::tie(entry.date, entry.title); });
    return entries;
}

}
