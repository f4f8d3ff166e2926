#pragma once

#include "core/context.h"

namespace vellamor::capture
{

struct NotesSetArgs {
    std::string session_id;
    std::string text;
};
RECORD(NotesSetArgs, session_id, text)

// What the user writes down while recording.
struct SessionNotes {
    std::string session_id;
    std::string text;
    std::optional<std::string> updated_at;
};
RECORD(SessionNotes, session_id, text, updated_at)

SessionNotes get_notes(AppContext& context, const std::string& session_id);
SessionNotes set_notes(AppContext& context, const NotesSetArgs& args);

}
