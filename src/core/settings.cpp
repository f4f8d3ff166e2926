#include "core/settings.h"

#include "core/time.h"

namespace vellamor::settings
{

std::optional<Json> get_raw(Queries& database, const std::string& key)
{
    return database.query_first<Json>("SELECT value FROM settings WHERE key = ?", key);
}

void set_raw(Queries& database, const std::string& key, const std::string& json)
{
    database.execute(
        "INSERT INTO settings (key, value, updated_at) VALUES (?, ?, ?) ON CONFLICT (key) DO UPDATE SET "
        "value = excluded.value, updated_at = excluded.updated_at",
        key, json, now_rfc3339());
}

void remove(Queries& database, const std::string& key)
{
    database.execute("DELETE FROM settings WHERE key = ?", key);
}

}
