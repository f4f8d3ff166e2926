/*
 * Declares the records that two calls of the opening page take and give: home_view gathers lists,
 * counts and gaps on the disk into one HomeView, and make_quick_script makes a Script of a few
 * typed notes. The structs hold data and no behaviour. The RECORD line after a struct repeats its
 * fields by name, so the two have to be changed together.
 */
#pragma once

#include "domain/records/projects.h"
#include "domain/records/scripts.h"
#include "domain/records/summaries.h"
#include "library/archive/calendar.h"
#include "library/archive/piece_views.h"
#include "library/archive/project_folders.h"

// The page on which the program opens, and the notes that are typed there.
namespace vellamor::library
{

struct HomeArgs {
    // The caller says which day it is; the record has no default for it.
    std::string today;
};
RECORD(HomeArgs, today)

struct HomeCounts {
    std::uint32_t projects = 0;
    std::uint32_t scripts = 0;
    std::uint32_t sessions = 0;
    std::uint32_t pieces = 0;
    std::uint32_t sources = 0;
    std::uint32_t ideas_new = 0;
};
RECORD(HomeCounts, projects, scripts, sessions, pieces, sources, ideas_new)

struct HomeView {
    Project default_project;
    std::vector<ScriptSummary> scripts;
    std::vector<SessionSummary> sessions;
    std::vector<SessionSummary> recoverable;
    MissingOnDisk missing;
    std::vector<PieceView> in_progress;
    std::vector<CalendarEntry> upcoming;
    std::vector<PieceView> to_sign_again;
    HomeCounts counts;
};
RECORD(HomeView, default_project, scripts, sessions, recoverable, missing, in_progress, upcoming,
       to_sign_again, counts)

struct QuickScriptArgs {
    // Left out and empty are different values here, while the notes are a plain string.
    std::optional<std::string> title;
    std::string notes;
    std::optional<std::string> project_id;
};
RECORD(QuickScriptArgs, title, notes, project_id)

HomeView home_view(AppContext& context, const HomeArgs& args);
Script make_quick_script(AppContext& context, const QuickScriptArgs& args);

}
