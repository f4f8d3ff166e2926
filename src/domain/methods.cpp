#include "domain/methods.h"

#include "core/context.h"
#include "core/platform.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/disk_watch.h"
#include "domain/projects.h"
#include "domain/records/assets.h"
#include "domain/records/pieces.h"
#include "domain/records/profiles.h"
#include "domain/summaries.h"

namespace vellamor
{

namespace
{

// What the page needs before it shows anything.
struct Bootstrap {
    std::uint32_t schema_version = 1;
    PlatformReport platform;
    Identity identity;
    Project default_project;
    std::optional<std::string> local_base_url;
    std::string local_token;
    std::string data_dir;
    bool offline_mode = false;
    std::uint32_t interrupted_jobs = 0;
};
RECORD(Bootstrap, schema_version, platform, identity, default_project, local_base_url, local_token, data_dir,
       offline_mode, interrupted_jobs)

Bootstrap bootstrap(AppContext& context)
{
    return {
        .platform = platform::report(context),
        .identity = projects::current_identity(context),
        .default_project = projects::default_project(context),
        .local_base_url = context.local.address(),
        .local_token = context.local.token,
        .data_dir = text::valid_utf8(context.paths.root.string()),
        .offline_mode = context.egress.is_offline(),
        .interrupted_jobs =
            context.database
                .query_first<std::uint32_t>("SELECT count(*) FROM jobs WHERE state = 'INTERRUPTED'")
                .value_or(0),
    };
}

struct HistoryArgs {
    std::string entity_type;
    std::string entity_id;
};
RECORD(HistoryArgs, entity_type, entity_id)

// A project may have thousands, so that even those with a key are counted.
std::vector<Asset> list_assets(AppContext& context, const StoreListArgs& args)
{
    const store::DocumentKind& kind = store::kind_of<Asset>();
    return store::decode<Asset>(kind, store::list(context, kind, args.filter(), args.usual_limit()));
}

void register_store(Router& router)
{
    for (const store::DocumentKind* kind : store::document_kinds())
        kind->register_methods(router);
    router.add("store.script_summaries", store::script_summaries);
    router.add("store.script_summary", store::script_summary);
    router.add("store.session_summaries", store::session_summaries);
    router.add("store.source_summaries", store::source_summaries);
    router.add("store.brand_profile", [](AppContext& context) {
        return store::find<BrandProfile>(context, projects::current_identity(context).id);
    });
    router.add("store.asset",
               [](AppContext& context, const IdArg& args) { return store::get<Asset>(context, args.id); });
    router.add("store.assets", list_assets);
    router.add("store.history", [](AppContext& context, const HistoryArgs& args) {
        return store::history(context, args.entity_type, args.entity_id);
    });
}

struct IdentityUpdateArgs {
    std::string display_name;
    std::optional<std::string> orcid_id;
};
RECORD(IdentityUpdateArgs, display_name, orcid_id)

Identity update_identity(AppContext& context, const IdentityUpdateArgs& args)
{
    const std::string orcid_id(text::trim(args.orcid_id.value_or("")));
    return projects::update_identity(context, std::string(text::trim(args.display_name)),
                                     orcid_id.empty() ? std::nullopt : std::optional(orcid_id));
}

struct ProjectListArgs {
    bool include_archived = false;
};
RECORD(ProjectListArgs, DEFAULTED(include_archived))

struct ProjectUpdateArgs {
    std::string id;
    ProjectPatch patch;
};
RECORD(ProjectUpdateArgs, id, patch)

void register_projects(Router& router)
{
    router.add("identity.get", [](AppContext& context) { return projects::current_identity(context); });
    router.add("identity.update", update_identity);
    router.add("projects.create", [](AppContext& context, const projects::NewProject& args) {
        return projects::create(context, args);
    });
    router.add("projects.list", [](AppContext& context, const ProjectListArgs& args) {
        return projects::list(context, args.include_archived);
    });
    router.add("projects.get",
               [](AppContext& context, const IdArg& args) { return projects::get(context, args.id); });
    router.add("projects.update", [](AppContext& context, const ProjectUpdateArgs& args) {
        return projects::update(context, args.id, args.patch);
    });
    router.add("projects.default", projects::default_project);
}

}

void register_domain(AppContext& context, Router& router)
{
    platform::try_at_start(context, [&] { projects::remove_abandoned_folders(context); });
    platform::try_at_start(context, [&] { projects::mark_folders(context); });
    context.with_stored_data([&context] { projects::open_marked_folders(context, context.database); });
    platform::try_at_start(context, [&] { projects::require_readable_default(context); });
    context.repeat(std::chrono::seconds(5), std::chrono::seconds(5),
                   [disks = projects::DiskWatch()](AppContext& context) mutable { disks.look(context); });
    register_store(router);
    router.add("app.bootstrap", bootstrap);
    register_projects(router);
}

}
