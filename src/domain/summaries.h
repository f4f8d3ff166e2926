#pragma once

#include "core/context.h"
#include "core/store/listing.h"
#include "domain/records/summaries.h"

// What lists show, in the order and with the filters of the whole records.
namespace vellamor::store
{

std::vector<ScriptSummary> script_summaries(AppContext& context, const StoreListArgs& args);
std::vector<SessionSummary> session_summaries(AppContext& context, const StoreListArgs& args);

}
