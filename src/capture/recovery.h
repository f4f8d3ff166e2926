#pragma once

#include "core/records/sessions.h"

namespace vellamor::capture
{

// The lists name files as "camara/r01_000003.mkv".
struct RecoveryReport {
    RecordingSession session;
    std::uint32_t segments_verified = 0;
    std::uint32_t segments_recovered = 0;
    std::vector<std::string> segments_damaged;
    std::vector<std::string> unreadable_files;
    double recovered_ms = 0;
    bool orphan_process_stopped = false;
};
RECORD(RecoveryReport, session, segments_verified, segments_recovered, segments_damaged, unreadable_files,
       recovered_ms, orphan_process_stopped)

}
