#include "core/methods.h"

#include "core/audit.h"
#include "core/closing.h"
#include "core/context.h"
#include "core/jobs/jobs.h"
#include "core/platform.h"
#include "core/records/events.h"
#include "core/settings.h"
#include "core/store/documents.h"
#include "core/store/history.h"
#include "core/store/search_index.h"
#include "core/store/store.h"
#include "core/text.h"

namespace vellamor
{

namespace
{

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
               [](AppContext& context, const JobsListArgs& args) { return context.jobs.list(args); });
    router.add("jobs.get", [](AppContext& context, const IdArg& args) { return context.jobs.get(args.id); });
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

// Soon after a deletion, but never for more than a hundredth of the time: a large index takes a second.
class ErasingOfWords
{
public:
    void operator()(AppContext& context)
    {
        if (context.recording_active || context.clock.now() < next)
            return;
        const Clock::Moment start = context.clock.now();
        projects::erase_deleted_words(
            context.database, [&] { return !context.closing.stop_requested() && !context.recording_active; });
        const Clock::Moment end = context.clock.now();
        next = end + 100 * (end - start);
    }

private:
    Clock::Moment next;
};

// Who deletes something and closes the program has it gone too.
void erase_words_at_end(AppContext& context)
{
    const Deadline until = std::chrono::steady_clock::now() + std::chrono::seconds(2);
    projects::erase_deleted_words(context.database, [&] {
        return !context.recording_active && std::chrono::steady_clock::now() < until;
    });
}

}

void register_core(AppContext& context, Router& router)
{
    constexpr std::chrono::seconds SOON{10};
    context.repeat(SOON, SOON, ErasingOfWords());
    context.services.provide(
        std::make_shared<FinishWork>([&context](Deadline) { erase_words_at_end(context); }));
    router.add("app.platform", [](AppContext& context) { return platform::report(context); });
    register_settings(router);
    register_jobs(router);
    router.add("audit.list", [](AppContext& context, const audit::AuditListArgs& args) {
        return audit::list(context, args);
    });
    register_egress(router);
    router.add("search.query", [](AppContext& context, const projects::SearchArgs& args) {
        return projects::search(context, args);
    });
    router.add("paths.authorize_dir", authorize_typed_folder);
}

}
