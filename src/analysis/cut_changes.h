#pragma once

#include "core/context.h"
#include "core/records/clips.h"

// What the user does with the cuts of a recording.
namespace vellamor::analysis
{

struct CutAddArgs {
    std::string session_id;
    TimeRange range;
    std::optional<std::string> text;
};
RECORD(CutAddArgs, session_id, range, text)

struct CutUpdateArgs {
    std::string id;
    std::optional<bool> accepted;
    std::optional<TimeRange> range;
};
RECORD(CutUpdateArgs, id, accepted, range)

CutSuggestion add_cut(AppContext& context, const CutAddArgs& args);
CutSuggestion update_cut(AppContext& context, const CutUpdateArgs& args);
// Does nothing when there is none.
void delete_cut(AppContext& context, const IdArg& args);

}
