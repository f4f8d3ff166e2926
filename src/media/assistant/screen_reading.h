#pragma once

#include "core/process/picture_stream.h"
#include "media/assistant/screen_elements.h"
#include "media/sessions/session_media.h"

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

    // Takes the pictures of these times, unless they were taken before, and hands them over to be read.
    void begin(const std::vector<std::int64_t>& times, ScreenTextReader& reader);

    // Waits for all that were begun. Those that can be read, in their order.
    std::vector<ReadFrame> frames();

private:
    void find_changes(const TimeRange& stretch, std::vector<std::int64_t>& found) const;
    std::unique_ptr<PictureStream> pictures_at(const std::vector<std::int64_t>& group) const;
    void attempt(std::string_view what, const std::function<void()>& work) const;

    AppContext& context;
    const RecordingSession session;
    const Track* const track;
    const std::optional<std::string> light_copy;
    const WorkFolder work;
    const std::stop_token stop;
    std::map<std::int64_t, std::future<std::vector<ScreenPhrase>>> readings;
};

}
