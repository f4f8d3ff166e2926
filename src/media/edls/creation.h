#pragma once

#include "core/context.h"
#include "domain/records/edls.h"
#include "domain/records/pieces.h"
#include "domain/records/sessions.h"

namespace vellamor::media
{

// The cuts are stretches of the recording that the piece leaves out.
struct EdlCreateArgs {
    std::string session_id;
    TimeRange range;
    std::vector<TimeRange> cuts;
    AspectPreset aspect{};
    std::string title;
    std::optional<std::string> candidate_id;
    std::optional<std::string> piece_id;
};
RECORD(EdlCreateArgs, session_id, range, DEFAULTED(cuts), aspect, title, candidate_id, piece_id)

struct EdlCreated {
    ContentPiece piece;
    EditDecisionList edl;
};
RECORD(EdlCreated, piece, edl)

// A stretch of a recording without its cuts and pauses, laid out for the format.
EditDecisionList list_from_recording(const RecordingSession& session, const EdlCreateArgs& args);

// On a new piece, or on one that has no timeline yet.
EdlCreated create_list(AppContext& context, const EdlCreateArgs& args);

}
