#include "library/archive/methods.h"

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

namespace vellamor::library
{

void register_archive(AppContext& context, Router& router)
{
    register_home(router);
    register_projects(router);
    register_series(router);
    register_pieces(router);
    register_board(router);
    register_calendar(router);
    register_search(router);
    register_batch(router);
    register_dependencies(router);
    register_trash(context, router);
    register_piece_trash(router);
    register_maintenance(router);
}

}
