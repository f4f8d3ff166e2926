#pragma once

#include "capture/preparation.h"

namespace vellamor::capture
{

struct MarkerArgs {
    std::string session_id;
    MarkerKind kind{};
    std::string label;
    std::optional<std::string> script_id;
    std::optional<std::string> scene_id;
};
RECORD(MarkerArgs, session_id, kind, label, script_id, scene_id)

struct StatusArgs {
    std::optional<std::string> session_id;
};
RECORD(StatusArgs, session_id)

// active says that the session is prepared or being recorded at this moment.
struct CaptureStatus {
    std::optional<RecordingSession> session;
    bool active = false;
    std::optional<CaptureMeters> meters;
    std::vector<PreviewStream> preview_streams;
};
RECORD(CaptureStatus, session, active, meters, preview_streams)

}
