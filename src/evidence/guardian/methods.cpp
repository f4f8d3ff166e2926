#include "evidence/guardian/methods.h"

#include "core/settings.h"
#include "core/store/store.h"
#include "evidence/guardian/alerts.h"
#include "evidence/guardian/checks.h"
#include "evidence/guardian/watches.h"

namespace vellamor::evidence
{

namespace
{

using namespace std::chrono_literals;

const std::string SETTINGS = "evidence.guardian.settings";

struct GuardianSettings {
    bool auto_check = false;
    std::uint32_t interval_hours = 24;
};
RECORD(GuardianSettings, auto_check, interval_hours)

struct GuardianOverview {
    GuardianSettings settings;
    std::vector<GuardianWatch> watches;
    std::vector<GuardianAlert> alerts;
    std::optional<GuardianCheckSummary> last_run;
    std::string offline_notice;
    // There may be more alerts than are listed.
    AlertCounts counts;
};
RECORD(GuardianOverview, settings, watches, alerts, last_run, offline_notice, counts)

// For whoever doesn't look at the guardian itself.
struct GuardianStanding {
    // New articles are only counted.
    std::vector<OpenAlert> urgent;
    std::uint32_t pending = 0;
    GuardianSettings settings;
    // Something is cited that could be retracted.
    bool has_watches = false;
};
RECORD(GuardianStanding, urgent, pending, settings, has_watches)

GuardianStanding standing(AppContext& context)
{
    return {.urgent = urgent_alerts(context),
            .pending = count_alerts(context).pending,
            .settings = settings::get_or_default(context, SETTINGS, GuardianSettings()),
            .has_watches =
                context.database.query_first<int>("SELECT 1 FROM guardian_watches WHERE enabled = 1 LIMIT 1")
                    .has_value()};
}

std::optional<GuardianCheckSummary> last_run(Queries& database)
{
    try {
        return settings::get<GuardianCheckSummary>(database, LAST_RUN);
    } catch (const JsonError&) {
        // The next check writes it anew.
        return std::nullopt;
    }
}

struct GuardianOverviewArgs {
    // There may be thousands of watches. The page gets them from evidence.guardian_watches, which tells it
    // only of those that have changed.
    bool without_watches = false;
};
RECORD(GuardianOverviewArgs, DEFAULTED(without_watches))

struct GuardianWatchesArgs {
    // Without them, all.
    std::optional<std::vector<std::string>> ids;
};
RECORD(GuardianWatchesArgs, ids)

std::vector<GuardianWatch> list_watches(AppContext& context, const GuardianWatchesArgs& args)
{
    if (!args.ids)
        return store::list_all<GuardianWatch>(context);
    std::vector<GuardianWatch> watches;
    for (const std::string& id : *args.ids)
        if (auto watch = store::find<GuardianWatch>(context, id))
            watches.push_back(*std::move(watch));
    return watches;
}

GuardianOverview overview(AppContext& context, const GuardianOverviewArgs& args)
{
    return {.settings = settings::get_or_default(context, SETTINGS, GuardianSettings()),
            .watches = args.without_watches ? std::vector<GuardianWatch>() : list_watches(context, {}),
            .alerts = recent_alerts(context),
            .last_run = last_run(context),
            .offline_notice =
                "Sin conexión no se comprueban retractaciones ni novedades: que no haya alertas no "
                "significa que no haya nueva evidencia.",
            .counts = count_alerts(context)};
}

GuardianSettings set_settings(AppContext& context, const GuardianSettings& wanted)
{
    constexpr std::uint32_t LONGEST = 30 * 24;
    if (wanted.interval_hours < 1 || wanted.interval_hours > LONGEST)
        throw AppError::invalid_input("El intervalo debe estar entre 1 hora y 30 días.");
    settings::set(context, SETTINGS, wanted);
    return wanted;
}

// Queues a check when its time has come.
class Schedule
{
public:
    void operator()(AppContext& context)
    {
        const auto wanted = settings::get_or_default(context, SETTINGS, GuardianSettings());
        const Clock::Moment now = context.clock.now();
        const std::chrono::hours interval(std::max(wanted.interval_hours, 1U));
        if (!wanted.auto_check || context.egress.is_offline() || (last && now - *last < interval))
            return;
        queue_check(context, {});
        last = now;
    }

private:
    // Since the program was started, which begins with one.
    std::optional<Clock::Moment> last;
};

struct WatchToggleArgs {
    std::string id;
    bool enabled = false;
};
RECORD(WatchToggleArgs, id, enabled)

}

void register_guardian(AppContext& context, Router& router, const std::shared_ptr<Requests>& requests)
{
    context.jobs.add(GUARDIAN_CHECK,
                     [requests](AppContext&, const JobHandle& job, const GuardianCheckArgs& args) {
                         return check_watches(*requests, job, args);
                     });
    const auto look = context.repeat(30s, 10min, Schedule());

    router.add("evidence.guardian_overview", overview);
    router.add("evidence.guardian_watches", list_watches);
    router.add("evidence.guardian_reviewed", [](AppContext& context, const ReviewedAlertsArgs& args) {
        return reviewed_alerts(context, args);
    });
    router.add("evidence.guardian_standing", standing);
    router.add("evidence.guardian_settings_set", [look](AppContext& context, const GuardianSettings& args) {
        const GuardianSettings settings = set_settings(context, args);
        look();
        return settings;
    });
    router.add("evidence.guardian_check", queue_check);
    router.add("evidence.watch_add", add_watch);
    router.add("evidence.watch_toggle", [](AppContext& context, const WatchToggleArgs& args) {
        return store::update<GuardianWatch>(context, args.id, [&](GuardianWatch& watch) {
            watch.enabled = args.enabled;
            // So it is told from one that has ended with its source.
            watch.last_outcome = args.enabled ? std::nullopt : std::optional(SWITCHED_OFF);
        });
    });
    router.add("evidence.watch_delete", [](AppContext& context, const IdArg& args) {
        return store::remove<GuardianWatch>(context, args.id);
    });
    router.add("evidence.alert_ack", acknowledge);
}

}
