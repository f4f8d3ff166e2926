#pragma once

#include "core/store/database.h"
#include "domain/records/session_media.h"

// What is known of each recording beyond the recording itself, in one row for each.
namespace vellamor::media
{

// The column in which a record is kept.
constexpr std::string_view state_column(const IngestReport*)
{
    return "ingest";
}

constexpr std::string_view state_column(const Derivatives*)
{
    return "derivatives";
}

constexpr std::string_view state_column(const PipelineStatus*)
{
    return "pipeline";
}

std::optional<std::string> stored_state(Queries& database, std::string_view column,
                                        const std::string& session_id);

// Nothing when there is none, or one that can't be read: all of it can be made again.
template <class T>
std::optional<T> stored_state(Queries& database, const std::string& session_id)
{
    try {
        const auto text = stored_state(database, state_column(static_cast<const T*>(nullptr)), session_id);
        return text ? std::optional(from_json<T>(*text)) : std::nullopt;
    } catch (const JsonError&) {
        return std::nullopt;
    }
}

void store_state(Queries& database, std::string_view column, const std::string& session_id, Json text);

template <class T>
void store_state(Queries& database, const T& record)
{
    store_state(database, state_column(&record), record.session_id, Json(to_json(record)));
}

template <class T>
void clear_state(Queries& database, const std::string& session_id)
{
    store_state(database, state_column(static_cast<const T*>(nullptr)), session_id, nullptr);
}

}
