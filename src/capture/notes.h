#pragma once

#include "core/context.h"

namespace vellamor::capture
{

struct NotesSetArgs {
    std::string session_id;
    std::string text;
    // What the user had before him. With it, nothing is replaced that another window has written since.
    std::optional<std::string> before = {};
};
RECORD(NotesSetArgs, session_id, text, before)

// What the user writes down while recording.
struct SessionNotes {
    std::string session_id;
    std::string text;
    std::optional<std::string> updated_at;
};
RECORD(SessionNotes, session_id, text, updated_at)

SessionNotes get_notes(Queries& database, const std::string& session_id);
SessionNotes set_notes(AppContext& context, const NotesSetArgs& args);

}
