#pragma once

#include "core/context.h"
#include "domain/records/clock_sync.h"

namespace vellamor::media
{

// A recording, and where the files that are made from it belong. Those of the first two can be made again.
struct SessionMedia {
    RecordingSession session;
    std::filesystem::path proxies_dir;
    std::filesystem::path derivados_dir;
    std::filesystem::path exports_dir;
    // How the clocks of its tracks ran, where that was measured.
    std::optional<SessionSync> sync;
};

SessionMedia open_session_media(AppContext& context, const std::string& session_id);

// The parts of a session's track that can be told apart: "camara/r01_000003.mkv".
std::string segment_label(const Track& track, const Segment& segment);

// The session with only those segments that can be read now. A track of which nothing is left is as good as
// not recorded; what is left keeps its place.
RecordingSession readable_session(AppContext& context, const SessionMedia& media,
                                  const std::stop_token& stop);

// For when nothing is left that can be seen or heard. Says what to do about it.
AppError nothing_readable(const RecordingSession& session);

// A folder for what one piece of work writes before it is whole. What a program that was killed has left
// there goes first: each kind of work is done once at a time for a session.
class WorkFolder
{
public:
    WorkFolder(const std::filesystem::path& base, std::string_view kind);
    ~WorkFolder();
    WorkFolder(const WorkFolder&) = delete;
    WorkFolder& operator=(const WorkFolder&) = delete;

    const std::filesystem::path path;
};

}
