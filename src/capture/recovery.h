#pragma once

#include "core/context.h"
#include "domain/records/sessions.h"

#include <mutex>
#include <set>
#include <stop_token>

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

class Recoveries
{
public:
    // Puts a recording that was cut off together again, from its manifest, its journal and its files. Changes
    // and deletes nothing that was recorded. Not for a session that is live; refuses one that is being
    // recovered already.
    RecoveryReport recover(AppContext& context, const std::string& session_id,
                           const std::stop_token& stop = {});

private:
    std::mutex mutex;
    std::set<std::string> running;
};

// A recording that was cut off, and whether what was written of it is there now: its disk may be out.
struct RecoverableSession {
    std::string id;
    std::string title;
    std::string started_at;
    bool has_files = false;
};
RECORD(RecoverableSession, id, title, started_at, has_files)

std::vector<RecoverableSession> recoverable_sessions(Queries& database);

// Finds the recordings that the last run of the program left unfinished, and offers them for recovery. What
// was only prepared goes away. Only to be called before anything is recorded.
void find_interrupted_sessions(AppContext& context);

}
