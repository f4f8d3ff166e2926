#pragma once

#include "core/describe.h"
#include "core/store/database.h"

namespace vellamor
{

// Rows whose column holds the value.
struct Filter {
    std::string_view column;
    std::string value;
};

// How the rows of a table are listed: the newest first.
struct Listing {
    std::string_view columns = "*";
    std::string_view table;
    // The columns by which it can be filtered: no other name ever becomes part of a statement.
    std::span<const std::string_view> keys;
    std::string_view time = "updated_at";
    // A condition for the rows that are there at all.
    std::string shown = "true";
    std::string refusal = "clave no admitida";
};

constexpr std::int64_t ALL_ROWS = -1;

// Whatever is asked for, a list has one row at least and 10,000 at most.
constexpr std::int64_t at_most(std::int64_t limit)
{
    return std::clamp<std::int64_t>(limit, 1, 10'000);
}

std::string listing_sql(const Listing& listing, const std::optional<Filter>& filter);

template <class T>
std::vector<T> list_rows(Queries& database, const Listing& listing, const std::optional<Filter>& filter,
                         std::int64_t limit = ALL_ROWS)
{
    const std::string sql = listing_sql(listing, filter);
    return filter ? database.query<T>(sql, filter->value, limit) : database.query<T>(sql, limit);
}

// What the page asks for. A key without a value, or the other way round, filters nothing.
struct StoreListArgs {
    std::optional<std::string> key;
    std::optional<std::string> value;
    std::optional<std::int64_t> limit;

    std::optional<Filter> filter() const
    {
        return key && value ? std::optional(Filter{*key, *value}) : std::nullopt;
    }

    std::int64_t usual_limit() const { return at_most(limit.value_or(500)); }
};
RECORD(StoreListArgs, key, value, limit)

}
