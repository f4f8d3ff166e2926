#pragma once

#include "core/context.h"
#include "domain/records/clicks.h"
#include "domain/records/sessions.h"

namespace vellamor::sessions
{

std::string click_log_text(const std::vector<ClickEvent>& clicks);

// Of the whole recording, in the order of their times. A log that can't be read, or a line of it, is left
// out.
std::vector<ClickEvent> read_clicks(const AppContext& context, const RecordingSession& session);

}
