#include "library/areas/remembered_areas.h"

namespace vellamor::library
{

namespace
{

// All that the answer depends on, but for the switch that takes the program offline.
std::vector<std::string> stored_texts(AppContext& context)
{
    return context.database.query<std::string>(
        "SELECT ? UNION ALL SELECT id FROM identities UNION ALL SELECT data FROM brand_profiles "
        "UNION ALL SELECT data FROM search_strategies UNION ALL SELECT data FROM library_mesh_descriptors "
        "UNION ALL SELECT json_array(area_id, mesh_status, search_term) FROM library_focus_area_meta "
        "UNION ALL SELECT json_array(strategy_id, next_attempt_at, last_error, last_success_at, last_total, "
        "last_translation, warnings) FROM novelty_strategy_state",
        // Queries are shown with the dates of the day.
        to_rfc3339(context.clock.now()).substr(0, 10));
}

}

AreasState RememberedAreas::state(AppContext& context)
{
    std::vector<std::string> stored = stored_texts(context);
    std::unique_lock lock(mutex);
    std::shared_ptr<const Answer> answer = last;
    lock.unlock();
    if (!answer || answer->stored != stored) {
        answer = std::make_shared<Answer>(std::move(stored), areas_state(context));
        // Unless something was changed meanwhile.
        if (stored_texts(context) == answer->stored) {
            lock.lock();
            last = answer;
        }
    }
    AreasState state = answer->state;
    state.offline_mode = context.egress.is_offline();
    return state;
}

}
