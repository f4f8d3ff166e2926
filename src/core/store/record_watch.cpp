#include "core/store/record_watch.h"

#include "core/records/events.h"
#include "core/settings.h"
#include "core/store/documents.h"

#include <spdlog/spdlog.h>

namespace vellamor::store
{

namespace
{

constexpr std::chrono::milliseconds A_MOMENT{250};
// Time stamps of one second don't stand in their order.
constexpr std::chrono::seconds MARGIN{2};

using Changed = std::pair<EntityKind, std::string>;

class Watching
{
public:
    Watching(AppContext& context, const RecordWatch& watch)
        : context(context), watch(watch), setting("watch." + watch.name), events(context.events.subscribe())
    {
    }

    void run(const std::stop_token& stop)
    {
        std::string seen_until = settings::get_or_default<std::string>(
            context, setting, watch.is_for_changes_only ? a_little_ago() : "");
        note_saved_since(seen_until);
        bool is_remembered = false;
        while (!stop.stop_requested()) {
            look_at_due(stop);
            if (due.empty() && !is_remembered) {
                // Later changes are looked at once more after the next start, which saves writing this each
                // time.
                seen_until = a_little_ago();
                settings::set(context, setting, seen_until);
                is_remembered = true;
            }
            if (const auto received = events.next(stop, until_next())) {
                if (received->missed > 0)
                    note_saved_since(seen_until);
                note(*received->event);
            } else if (events.is_closed()) {
                return;
            }
        }
    }

private:
    static std::string a_little_ago() { return to_rfc3339(std::chrono::system_clock::now() - MARGIN); }

    std::chrono::milliseconds until_next() const
    {
        if (due.empty())
            return std::chrono::hours(1);
        Deadline next = NEVER;
        for (const auto& [changed, moment] : due)
            next = std::min(next, moment);
        return std::max(std::chrono::ceil<std::chrono::milliseconds>(next - std::chrono::steady_clock::now()),
                        std::chrono::milliseconds(0));
    }

    void note(const std::string& event)
    {
        const Json told = parse_json(event);
        if (told.at("type") != "ENTITY_CHANGED")
            return;
        auto [kind, id] = from_value<EntityChanged>(told.at("payload"));
        if (std::ranges::find(watch.kinds, kind, &DocumentKind::entity) != watch.kinds.end() ||
            std::ranges::find(watch.announced, kind) != watch.announced.end())
            due.emplace(Changed{kind, std::move(id)}, std::chrono::steady_clock::now() + A_MOMENT);
    }

    void note_saved_since(const std::string& moment)
    {
        for (const DocumentKind* const kind : watch.kinds)
            for (auto& id : context.database.query<std::string>(
                     fmt::format("SELECT {} FROM {} WHERE updated_at > ?", kind->id, kind->table), moment))
                due.emplace(Changed{kind->entity, std::move(id)}, std::chrono::steady_clock::now());
    }

    void look_at_due(const std::stop_token& stop)
    {
        while (!stop.stop_requested()) {
            const auto next = std::ranges::find_if(
                due, [](const auto& item) { return item.second <= std::chrono::steady_clock::now(); });
            if (next == due.end())
                return;
            if (watch.look_at_all) {
                std::vector<EntityChanged> changes;
                for (const auto& [changed, moment] : std::exchange(due, {}))
                    changes.push_back({changed.first, changed.second});
                look("lo que ha cambiado", [&] { watch.look_at_all(context, changes); });
            } else {
                const auto [kind, id] = due.extract(next).key();
                look(fmt::format("{} {}", to_text(kind), id), [&] { watch.look(context, kind, id); });
            }
        }
    }

    void look(const std::string& subject, const std::function<void()>& work) const
    {
        try {
            work();
        } catch (const std::exception& failure) {
            spdlog::warn("{}: no se ha podido revisar {}: {}", watch.name, subject,
                         to_app_error(failure).text());
        }
    }

    AppContext& context;
    const RecordWatch& watch;
    const std::string setting;
    EventBus::Subscription events;
    std::map<Changed, Deadline> due;
};

}

void watch(AppContext& context, RecordWatch watch)
{
    context.run_in_background([watch = std::move(watch)](AppContext& context, const std::stop_token& stop) {
        Watching(context, watch).run(stop);
    });
}

}
