#include "analysis/cuts/methods.h"

#include "analysis/cuts/cut_changes.h"
#include "analysis/cuts/cut_detection.h"
#include "analysis/cuts/cuts.h"
#include "domain/records/arguments.h"
#include "domain/sessions/session_jobs.h"

namespace vellamor::analysis
{

void register_cut_methods(AppContext& context, Router& router)
{
    context.jobs.add(DETECT_CUTS, detect_cuts);
    router.add("analysis.detect_cuts_start", [](AppContext& context, const SessionArg& args) {
        return context.jobs.enqueue(
            DETECT_CUTS, sessions::job_for(context, args.session_id, "Detectar silencios y muletillas: {}"),
            args);
    });
    router.add("analysis.cuts",
               [](AppContext& context, const SessionArg& args) { return cuts_of(context, args.session_id); });
    router.add("analysis.cut_add", add_cut);
    router.add("analysis.cut_update", update_cut);
    router.add("analysis.cuts_accept", accept_cuts);
    router.add("analysis.cut_delete", delete_cut);
}

}
