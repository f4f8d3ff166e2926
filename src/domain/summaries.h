#pragma once

#include "core/context.h"
#include "core/store/listing.h"
#include "domain/records/summaries.h"

// What lists show, in the order and with the filters of the whole records.
namespace vellamor::store
{

std::vector<ScriptSummary> script_summaries(AppContext& context, const StoreListArgs& args);
std::vector<SessionSummary> session_summaries(AppContext& context, const StoreListArgs& args);

// How many rows of a table name each record in a column.
std::map<std::string, std::uint32_t> count_by(Queries& database, std::string_view table,
                                              std::string_view column);

// Those for which a condition of SQL holds (see store::list_where).
std::vector<ScriptSummary> script_summaries_where(AppContext& context, std::string_view condition);
std::vector<SessionSummary> session_summaries_where(AppContext& context, std::string_view condition);

struct SourceSummariesArgs {
    // Only these, for a list that is there already.
    std::optional<std::vector<std::string>> ids;
};
RECORD(SourceSummariesArgs, ids)

// Of the whole library, the last added first: a check moves none.
std::vector<SourceSummary> source_summaries(AppContext& context, const SourceSummariesArgs& args);

}
