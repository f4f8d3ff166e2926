#pragma once

#include "core/store/database.h"

namespace vellamor::settings
{

// Keys are dotted, their first part names the owner. Nothing is cached: what one component writes, the next
// read of any other sees. A value of the wrong form is a failure and never replaced by the default.
std::optional<Json> get_raw(Queries& database, const std::string& key);
void set_raw(Queries& database, const std::string& key, const std::string& json);
void remove(Queries& database, const std::string& key);

template <class T>
std::optional<T> get(Queries& database, const std::string& key)
{
    const auto value = get_raw(database, key);
    return value ? std::optional<T>(from_value<T>(*value)) : std::nullopt;
}

template <class T>
T get_or_default(Queries& database, const std::string& key, T fallback)
{
    return get<T>(database, key).value_or(std::move(fallback));
}

template <class T>
void set(Queries& database, const std::string& key, const T& value)
{
    set_raw(database, key, to_json(value));
}

}
