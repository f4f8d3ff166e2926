#include "library/copies/restored_settings.h"

#include "core/settings.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::library
{

namespace
{

// A new setting stays behind until somebody finds that no work can go on without it.
constexpr std::string_view OF_THE_WORK[] = {
    "privacy.fingerprint_salt",
    "core.default_project_id",
    "core.deleted_words",
    "analysis.heard_recalled",
    "evidence.needless_claims_until",
    "evidence.reviews.unfinished",
    "library.sign_again",
    "library.novelties_seen_until",
    "library.platform_limits",
    "editorial.platform_specs",
    "brand.removed_fonts",
    // Which providers there are comes with the copy too.
    "ai.seed_version",
};

constexpr std::string_view TRANSCRIPTION_MODE = "transcription.mode";

bool belongs_to_work(std::string_view key)
{
    return key.starts_with("watch.") || std::ranges::find(OF_THE_WORK, key) != std::end(OF_THE_WORK);
}

struct Setting {
    std::string key;
    std::string value;
    std::string updated_at;
};
RECORD(Setting, key, value, updated_at)

std::vector<Setting> all_settings(Queries& database, std::string_view library)
{
    return database.query<Setting>(fmt::format("SELECT key, value, updated_at FROM {}.settings", library));
}

// Where nobody has said yet what becomes of a recording, none leaves that didn't leave before.
bool keeps_speech_here(Queries& database, std::string_view key, const std::string& copied)
{
    return key == TRANSCRIPTION_MODE && copied == R"("local")" &&
           !settings::get_raw(database, std::string(key));
}

struct Habit {
    std::string_view key;
    // As long as nobody has chosen anything.
    std::string_view usual;
    std::string_view called;
};

constexpr Habit HABITS[] = {
    {TRANSCRIPTION_MODE, R"("cloud")", "dónde se transcribe lo que grabas"},
    {"egress.offline_mode", "false", "trabajar sin conexión"},
    {"egress.relay_address", R"("")", "la dirección de Vellamor Cloud"},
    {"library.novelties.auto_refresh", "true", "buscar novedades por sí solo"},
    {"library.ideas.auto_refresh", "true", "buscar ideas por sí solo"},
    {"evidence.guardian.settings", R"({"auto_check":false,"interval_hours":24})",
     "vigilar las fuentes por sí solo"},
    {"editorial.memory_enabled", "true", "recordar cómo escribes"},
    {"library.ranking.enabled", "true", "aprender qué ideas prefieres"},
};

}

void restore_settings(Transaction& transaction)
{
    for (const Setting& here : all_settings(transaction, "main"))
        if (belongs_to_work(here.key))
            settings::remove(transaction, here.key);
    for (const Setting& copied : all_settings(transaction, "copy"))
        if (belongs_to_work(copied.key) || keeps_speech_here(transaction, copied.key, copied.value))
            transaction.insert("settings", copied);
}

std::vector<std::string> settings_left_out(Queries& database, Queries& copy)
{
    const auto chosen = [](Queries& library, const Habit& habit) {
        try {
            return settings::get_raw(library, std::string(habit.key)).value_or(parse_json(habit.usual));
        } catch (const std::exception&) {
            return parse_json(habit.usual);
        }
    };
    std::vector<std::string> left_out;
    for (const Habit& habit : HABITS)
        if (const Json other = chosen(copy, habit);
            other != chosen(database, habit) && !keeps_speech_here(database, habit.key, to_json(other)))
            left_out.emplace_back(habit.called);
    return left_out;
}

}
