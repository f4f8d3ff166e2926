#include "core/methods.h"

#include "core/audit.h"
#include "core/context.h"
#include "core/jobs/jobs.h"
#include "core/platform.h"
#include "core/records/events.h"
#include "core/records/profiles.h"
#include "core/settings.h"
#include "core/store/assets.h"
#include "core/store/documents.h"
#include "core/store/history.h"
#include "core/store/pieces.h"
#include "core/store/projects.h"
#include "core/store/search_index.h"
#include "core/store/store.h"
#include "core/store/summaries.h"
#include "core/text.h"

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

void register_store(Router& router)
{
    for (const store::DocumentKind* kind : store::document_kinds())
        kind->register_methods(router);
    router.add("store.script_summaries", store::script_summaries);
    router.add("store.session_summaries", store::session_summaries);
    router.add("store.brand_profile", [](AppContext& context) {
        return store::find<BrandProfile>(context, projects::current_identity(context).id);
    });
    router.add("store.piece",
               [](AppContext& context, const IdArg& args) { return store::get_piece(context, args.id); });
    router.add("store.pieces", [](AppContext& context, const StoreListArgs& args) {
        return store::list_pieces(context, args.filter());
    });
    router.add("store.asset",
               [](AppContext& context, const IdArg& args) { return assets::get(context, args.id); });
    router.add("store.assets",
               [](AppContext& context, const StoreListArgs& args) { return assets::list(context, args); });
    router.add("store.history", [](AppContext& context, const HistoryArgs& args) {
        return store::history(context, args.entity_type, args.entity_id);
    });
}

struct KeyArg {
    std::string key;
};
RECORD(KeyArg, key)

struct SettingSetArgs {
    std::string key;
    Json value;
};
RECORD(SettingSetArgs, key, value)

// The page keeps its preferences beside the settings of the program, which are none of its business.
const std::string& page_key(const std::string& key)
{
    if (!key.starts_with("ui.") || key.size() > 120)
        throw AppError::invalid_input(
            "Solo se pueden leer o escribir preferencias de interfaz (prefijo «ui.»).");
    return key;
}

void register_settings(Router& router)
{
    router.add("settings.get", [](AppContext& context, const KeyArg& args) {
        return settings::get_raw(context, page_key(args.key)).value_or(Json());
    });
    router.add("settings.set", [](AppContext& context, const SettingSetArgs& args) {
        settings::set_raw(context, page_key(args.key), to_sorted_json(args.value));
    });
}

void register_jobs(Router& router)
{
    router.add("jobs.list",
               [](AppContext& context, const JobsListArgs& args) { return jobs::list(context, args); });
    router.add("jobs.get",
               [](AppContext& context, const IdArg& args) { return jobs::get(context, args.id); });
    router.add("jobs.cancel",
               [](AppContext& context, const IdArg& args) { return context.jobs.cancel(args.id); });
    router.add("jobs.retry",
               [](AppContext& context, const IdArg& args) { return context.jobs.retry(args.id); });
}

struct EgressStatus {
    bool offline_mode = false;
    std::vector<AllowedHost> allowed_hosts;
    std::vector<EgressLogEntry> recent;
};
RECORD(EgressStatus, offline_mode, allowed_hosts, recent)

struct OfflineArgs {
    bool offline = false;
};
RECORD(OfflineArgs, offline)

void register_egress(Router& router)
{
    router.add("egress.status", [](AppContext& context) {
        return EgressStatus{.offline_mode = context.egress.is_offline(),
                            .allowed_hosts = context.egress.allowed_hosts(),
                            .recent = context.egress.recent_log(200)};
    });
    router.add("egress.set_offline", [](AppContext& context, const OfflineArgs& args) {
        context.egress.set_offline(args.offline);
        publish(context.events, ConnectivityChanged{.online = !args.offline});
        return args.offline;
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

Project announced(AppContext& context, Project project)
{
    entity_changed(context.events, EntityKind::PROJECT, project.id);
    return project;
}

void register_projects(Router& router)
{
    router.add("identity.get", [](AppContext& context) { return projects::current_identity(context); });
    router.add("identity.update", update_identity);
    router.add("projects.create", [](AppContext& context, const projects::NewProject& args) {
        return announced(context, projects::create(context, args));
    });
    router.add("projects.list", [](AppContext& context, const ProjectListArgs& args) {
        return projects::list(context, args.include_archived);
    });
    router.add("projects.get",
               [](AppContext& context, const IdArg& args) { return projects::get(context, args.id); });
    router.add("projects.update", [](AppContext& context, const ProjectUpdateArgs& args) {
        return announced(context, projects::update(context, args.id, args.patch));
    });
    router.add("projects.default", projects::default_project);
}

struct DirArg {
    std::string dir;
};
RECORD(DirArg, dir)

// In a browser there is no picker for folders, so the user types one.
std::string authorize_typed_folder(AppContext& context, const DirArg& args)
{
    if (!context.dev_mode)
        throw AppError(ErrorCode::UNSUPPORTED,
                       "En la aplicación de escritorio la carpeta se elige con el selector del sistema.");
    std::error_code unreachable;
    if (!std::filesystem::is_directory(args.dir, unreachable))
        throw AppError::invalid_input("La carpeta no existe.");
    return context.authorize_for_good(args.dir);
}

}

void register_core(AppContext& context, Router& router)
{
    projects::remove_abandoned_folders(context);
    register_store(router);
    router.add("app.bootstrap", bootstrap);
    router.add("app.platform", [](AppContext& context) { return platform::report(context); });
    register_settings(router);
    register_jobs(router);
    router.add("audit.list", [](AppContext& context, const audit::AuditListArgs& args) {
        return audit::list(context, args);
    });
    register_egress(router);
    register_projects(router);
    router.add("search.query", [](AppContext& context, const projects::SearchArgs& args) {
        return projects::search(context, args);
    });
    router.add("paths.authorize_dir", authorize_typed_folder);
}

}
