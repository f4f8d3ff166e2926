/*
 * Connects the names by which the archive's functions are called with the functions themselves.
 * register_archive first lets put_back_after_kill run and then fills the router. A function that
 * takes the context and one record of arguments is added as it is; a lambda stands in where the
 * parameters differ, and unpacks the record. The names are plain strings that callers must match,
 * so the compiler won't notice when one is changed.
 */
#include "library/archive/methods.h"

#include "core/platform.h"
#include "library/archive/batch.h"
#include "library/archive/board.h"
#include "library/archive/calendar.h"
#include "library/archive/dependencies.h"
#include "library/archive/home.h"
#include "library/archive/maintenance.h"
#include "library/archive/piece_trash.h"
#include "library/archive/pieces.h"
#include "library/archive/projects.h"
#include "library/archive/search.h"
#include "library/archive/series.h"
#include "library/archive/trash.h"
#include "library/health_days.h"

namespace vellamor::library
{

namespace
{

struct FolderArg {
    // Wraps the bare path in a record, the form in which the router's other arguments come.
    std::string dir;
};
RECORD(FolderArg, dir)

}

void register_archive(AppContext& context, Router& router)
{
    // Comes before the first method is added, so that none of them can be asked for through the
    // router while this is at work.
    platform::try_at_start(context, [&] { put_back_after_kill(context); });

    router.add("library.home", home_view);
    router.add("library.quick_script", make_quick_script);

    router.add("library.tree", library_tree);
    router.add("library.project_detail", project_detail);
    // list_series takes the line id itself, not the record around it.
    router.add("library.series_list", [](AppContext& context, const SeriesListArgs& args) {
        return list_series(context, args.line_id);
    });
    router.add("library.series_create", create_series);
    router.add("library.series_update", update_series);
    router.add("library.series_delete", delete_series);

    router.add("library.piece_create", create_piece);
    router.add("library.piece_update", update_piece);
    router.add("library.piece_duplicate", duplicate_piece);
    router.add("library.script_duplicate", duplicate_script);

    router.add("library.kanban", pieces_by_status);
    router.add("library.tags", tags_in_use);
    router.add("library.calendar", asked_calendar);
    router.add("library.health_days", [](AppContext&) { return health_days(); });
    router.add("library.search", search_library);
    router.add("library.batch", change_many);
    router.add("library.dependencies", dependencies_of);

    router.add("library.trash", trashed_projects);
    router.add("library.project_delete", delete_project);
    router.add("library.project_undelete", undelete_project);
    router.add("library.project_purge", purge_project);
    router.add("library.trashed_pieces", trashed_pieces);
    router.add("library.trashed_texts", trashed_texts);
    router.add("library.piece_delete", delete_piece);
    router.add("library.piece_undelete", undelete_piece);
    // Refuses a piece that isn't in the trash, so piece_delete has to come first.
    router.add("library.piece_purge", purge_piece);

    router.add("library.project_relocate", relocate_project);
    // Whoever links such a folder is asked first.
    router.add("library.is_of_other_library", [](AppContext& context, const FolderArg& args) {
        // The path comes from the caller, so it is authorized before the mark in the folder is
        // read.
        return is_of_other_library(context, context.folders.authorize_path(args.dir));
    });
    router.add("library.reconcile", [](AppContext& context, const OptionalProjectArg& args) {
        return reconcile(context, args.project_id);
    });
    router.add("library.cleanup_preview", preview_cleanup);
    // Works out its folders and kept recordings afresh, and takes nothing from an earlier preview.
    router.add("library.cleanup_run", clean_up);
}

}
