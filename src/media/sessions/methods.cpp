#include "media/sessions/methods.h"

#include "core/store/store.h"
#include "domain/records/arguments.h"
#include "domain/sessions/session_jobs.h"
#include "media/sessions/light_copies.h"
#include "media/sessions/originals_check.h"
#include "media/sessions/overview.h"
#include "media/sessions/pipeline.h"
#include "media/sessions/session_card.h"
#include "media/sessions/synthetic_session.h"
#include "media/sessions/track_pictures.h"
#include "media/sessions/track_sound.h"

namespace vellamor::media
{

namespace
{

struct FreedSpace {
    std::uint64_t freed_bytes = 0;
};
RECORD(FreedSpace, freed_bytes)

template <class Result>
auto starts(const JobKind<SessionArg, Result>& kind, std::string_view title)
{
    return [&kind, title](AppContext& context, const SessionArg& args) {
        return context.jobs.enqueue(kind, sessions::job_for(context, args.session_id, title), args);
    };
}

void add_jobs(AppContext& context)
{
    context.jobs.add(CHECK_ORIGINALS,
                     [](AppContext& context, const JobHandle& job, const SessionArg& session) {
                         return check_originals(context, job, session.session_id);
                     });
    context.jobs.add(LIGHT_COPIES, [](AppContext& context, const JobHandle& job, const SessionArg& session) {
        return build_light_copies(context, job, session.session_id);
    });
    context.jobs.add(PIPELINE, [](AppContext& context, const JobHandle& job, const SessionArg& session) {
        return run_pipeline(context, job, session.session_id);
    });
}

}

void register_session_methods(AppContext& context, Router& router)
{
    add_jobs(context);
    context.services.provide<SessionSound>(std::make_shared<TrackSound>(context));
    context.services.provide<SessionPictures>(std::make_shared<TrackPictures>(context));

    router.add("media.dev_fixture_session", make_example_session);
    router.add("media.session_overview", [](AppContext& context, const SessionArg& args) {
        return session_overview(context, args.session_id);
    });
    router.add("media.session_picture", [](AppContext& context, const SessionArg& args) {
        return session_picture(context, args.session_id);
    });
    router.add("media.session_rename", rename_session);
    router.add("media.pipeline_start", starts(PIPELINE, "Procesar «{}»"));
    router.add("media.pipeline_status", [](AppContext& context, const SessionArg& args) {
        return pipeline_status(context, args.session_id);
    });
    router.add("media.pipeline_cancel", [](AppContext& context, const SessionArg& args) {
        return cancel_pipeline(context, args.session_id);
    });
    router.add("media.ingest", starts(CHECK_ORIGINALS, "Comprobar originales · {}"));
    router.add("media.build_derivatives", starts(LIGHT_COPIES, "Copias ligeras y forma de onda · {}"));
    router.add("media.derivatives", [](AppContext& context, const SessionArg& args) {
        return valid_copies(context, store::get<RecordingSession>(context, args.session_id));
    });
    router.add("media.clean_proxies", [](AppContext& context, const SessionArg& args) {
        return FreedSpace{remove_light_copies(context, args.session_id)};
    });
}

}
