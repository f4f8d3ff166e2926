#pragma once

#include "core/store/store.h"
#include "domain/records/summaries.h"

// What lists show, in the order and with the filters of the whole records.
namespace vellamor::store
{

// Pieces of these kinds that have a script are publications. A condition of SQL for content_pieces.
inline constexpr std::string_view IS_PUBLICATION =
    "script_id IS NOT NULL AND kind IN ('POST_LINKEDIN', 'POST_INSTAGRAM', 'POST_X', 'POST_FACEBOOK', "
    "'THREAD', 'NEWSLETTER', 'CAROUSEL', 'RESEARCH_SUMMARY', 'VIDEO_CAPTION')";

// Of scripts that stand for themselves: the texts of publications are listed with those.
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
