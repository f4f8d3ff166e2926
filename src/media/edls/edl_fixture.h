#pragma once

#include "core/context_fixture.h"
#include "core/store/store.h"
#include "domain/records/sessions.h"
#include "domain/spanish/spoken/transcript_fixture.h"
#include "media/edls/creation.h"
#include "media/edls/methods.h"

namespace vellamor::media
{

constexpr std::int64_t SECOND = 1'000'000'000;

inline Track recorded_track(TrackKind kind, std::string id, const std::vector<TimeRange>& segments)
{
    Track track = {.id = std::move(id), .session_id = "s", .kind = kind, .segments = {}};
    for (const TimeRange& segment : segments)
        track.segments.push_back({.start_ns = segment.start_ns, .end_ns = segment.end_ns});
    if (kind == TrackKind::SCREEN || kind == TrackKind::CAMERA) {
        track.width = 1920;
        track.height = 1080;
    } else {
        track.sample_rate = 48000;
    }
    return track;
}

// Twenty seconds of screen, camera and microphone.
inline RecordingSession recording()
{
    const std::vector<TimeRange> whole = {{0, 10 * SECOND}, {10 * SECOND, 20 * SECOND}};
    return {.id = "s",
            .title = "Consulta",
            .tracks = {recorded_track(TrackKind::CAMERA, "camera", whole),
                       recorded_track(TrackKind::SCREEN, "screen", whole),
                       recorded_track(TrackKind::MICROPHONE, "microphone", whole)}};
}

class EdlFixture : public ContextFixture
{
protected:
    EdlFixture()
    {
        register_edl_methods(context, router);
        store::save(context, recording());
    }

    EdlCreated create(const std::string& more = "")
    {
        return call<EdlCreated>(
            "media.edl_create",
            R"({"session_id": "s", "range": {"start_ns": 0, "end_ns": 20000000000}, "aspect": )"
            R"("VERTICAL9X16", "title": " Gripe ")" +
                more + "}");
    }
};

}
