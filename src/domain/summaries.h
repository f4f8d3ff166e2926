#pragma once

#include "core/records/arguments.h"
#include "core/store/store.h"
#include "domain/records/summaries.h"

// What lists show, in the order and with the filters of the whole records.
namespace vellamor::store
{

// A condition of SQL for scripts that are not the text of a publication.
const std::string STANDS_FOR_ITSELF = fmt::format(
    "id NOT IN (SELECT script_id FROM content_pieces WHERE deleted_at IS NULL AND {})", IS_PUBLICATION);

// Of scripts that stand for themselves: the texts of publications are listed with those.
std::vector<ScriptSummary> script_summaries(AppContext& context, const StoreListArgs& args);
// Of any script.
ScriptSummary script_summary(AppContext& context, const IdArg& args);
std::vector<SessionSummary> session_summaries(AppContext& context, const StoreListArgs& args);

// How many records of a kind name each other record in a column. A condition of SQL may leave some out.
std::map<std::string, std::uint32_t> count_by(Queries& database, const DocumentKind& kind,
                                              std::string_view column, std::string_view wanted = "true");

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
