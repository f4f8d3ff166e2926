#pragma once

#include "media/assistant/screen_elements.h"
#include "media/session_media.h"

#include <stop_token>

namespace vellamor::media
{

// Null when none was recorded.
const Track* screen_track(const RecordingSession& session);

// Looks at the recorded screen. Of its pictures none lies on the disk.
class ScreenReading
{
public:
    ScreenReading(AppContext& context, const SessionMedia& media, std::stop_token stop);

    // When the screen begins to show something else. Where that can't be found out, nothing has changed.
    std::vector<std::int64_t> changes(const std::vector<TimeRange>& stretches) const;

    // Those that can be read.
    std::vector<ReadFrame> frames(const std::vector<std::int64_t>& times, ScreenTextReader& reader) const;

private:
    void find_changes(const TimeRange& stretch, std::vector<std::int64_t>& found) const;
    void attempt(std::string_view what, const std::function<void()>& work) const;

    AppContext& context;
    const RecordingSession session;
    const Track* const track;
    const std::optional<std::string> light_copy;
    const WorkFolder work;
    const std::stop_token stop;
};

}
