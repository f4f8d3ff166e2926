#pragma once

#include "core/context.h"
#include "domain/records/clips.h"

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

struct CutsAcceptArgs {
    std::string session_id;
    std::vector<std::string> ids;
    bool accepted = true;
};
RECORD(CutsAcceptArgs, session_id, ids, accepted)

CutSuggestion add_cut(AppContext& context, const CutAddArgs& args);
CutSuggestion update_cut(AppContext& context, const CutUpdateArgs& args);
// Takes hundreds of silences in one step, or gives them back. Those that are gone are passed over.
std::vector<CutSuggestion> accept_cuts(AppContext& context, const CutsAcceptArgs& args);
// Does nothing when there is none.
void delete_cut(AppContext& context, const IdArg& args);

}
