#include "core/store/listing.h"

#include "core/error.h"

#include <fmt/format.h>

namespace vellamor
{

std::string listing_sql(const Listing& listing, const std::optional<Filter>& filter)
{
    if (filter && std::ranges::find(listing.keys, filter->column) == listing.keys.end())
        throw AppError::internal(fmt::format("{}: {}", listing.refusal, filter->column));
    const std::string condition =
        fmt::format("WHERE {}{}", listing.shown, filter ? fmt::format(" AND {} = ?", filter->column) : "");
    const std::string order = fmt::format("ORDER BY {} DESC, id DESC", listing.time);
    // The rows are picked first, so that no document is carried through the sorting only to be left out.
    return fmt::format("SELECT {} FROM {} WHERE rowid IN (SELECT rowid FROM {} {} {} LIMIT ?) {}",
                       listing.columns, listing.table, listing.table, condition, order, order);
}

}
