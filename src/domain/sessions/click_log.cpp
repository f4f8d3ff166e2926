#include "domain/sessions/click_log.h"

#include "domain/sessions/lines.h"
#include "domain/sessions/session_folder.h"

#include <fcntl.h>

namespace vellamor::sessions
{

namespace
{

std::vector<ClickEvent> read_log(const AppContext& context, const RecordingSession& session,
                                 const Track& track, const Segment& segment)
{
    try {
        const auto path = file_in_session(session, track, segment.file);
        return parse_lines<ClickEvent>(read_file(context.folders.open(path, O_RDONLY | O_NONBLOCK)));
    } catch (const std::exception&) {
        return {};
    }
}

}

std::string click_log_text(const std::vector<ClickEvent>& clicks)
{
    std::string text;
    for (const ClickEvent& click : clicks)
        text += to_json(click) + "\n";
    return text;
}

std::vector<ClickEvent> read_clicks(const AppContext& context, const RecordingSession& session)
{
    std::vector<ClickEvent> clicks;
    for (const Track& track : session.tracks)
        if (track.kind == TrackKind::CLICKS)
            for (const Segment& segment : track.segments)
                std::ranges::move(read_log(context, session, track, segment), std::back_inserter(clicks));
    std::ranges::stable_sort(clicks, {}, &ClickEvent::at_ns);
    return clicks;
}

}
