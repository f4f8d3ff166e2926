#pragma once

#include "core/context.h"
#include "domain/records/sessions.h"

// By what a user tells one recording from another.
namespace vellamor::media
{

// A small picture of its middle. Nothing when nothing was filmed, or it can't be read now.
std::optional<std::string> session_picture(AppContext& context, const std::string& session_id);

struct SessionRenameArgs {
    std::string session_id;
    std::string title;
};
RECORD(SessionRenameArgs, session_id, title)

// Its folder keeps the name that it has.
RecordingSession rename_session(AppContext& context, const SessionRenameArgs& args);

}
