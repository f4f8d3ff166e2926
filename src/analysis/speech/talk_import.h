#pragma once

#include "core/context.h"
#include "domain/records/sessions.h"

namespace vellamor::analysis
{

struct ImportTalkArgs {
    std::string path;
    std::optional<std::string> project_id;
    std::optional<std::string> title;
};
RECORD(ImportTalkArgs, path, project_id, title)

// Copies a sound or a film into a session folder. From then on it is a recording like any other.
RecordingSession import_talk(AppContext& context, const ImportTalkArgs& args,
                             const std::stop_token& stop = {});

}
