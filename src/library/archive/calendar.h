#pragma once

#include "core/context.h"
#include "domain/records/pieces.h"

#include <chrono>

namespace vellamor::library
{

// What is planned for a day: a piece, an idea that was put off until then, or a health day.
struct CalendarEntry {
    std::string date;
    std::string entry_type;
    std::string id;
    std::string title;
    std::optional<WorkflowStatus> status;
    std::optional<ReviewStatus> review_status;
    std::optional<PieceKind> kind;
    std::optional<std::string> project_id;
    std::optional<std::string> source_url;
};
RECORD(CalendarEntry, date, entry_type, id, title, status, review_status, kind, project_id, source_url)

// Both days included.
std::vector<CalendarEntry> calendar(AppContext& context, std::chrono::sys_days from,
                                    std::chrono::sys_days to);

struct CalendarArgs {
    std::string from;
    std::string to;
};
RECORD(CalendarArgs, from, to)

std::vector<CalendarEntry> asked_calendar(AppContext& context, const CalendarArgs& args);

}
