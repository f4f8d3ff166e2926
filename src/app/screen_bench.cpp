#include "app/backend.h"
#include "core/bench.h"
#include "core/process/ffmpeg.h"
#include "core/process/picture_stream.h"
#include "core/records/jobs.h"
#include "core/temporary_folder.h"
#include "domain/records/edls.h"
#include "domain/services/screen_text_reader.h"
#include "domain/sessions/session_folder.h"

#include <thread>

namespace vellamor::app
{

namespace
{

// The first picture of each part of the recorded screen.
std::vector<GreyPicture> pictures_of(const RecordingSession& session)
{
    std::vector<GreyPicture> pictures;
    for (const Track& track : session.tracks)
        if (track.kind == TrackKind::SCREEN)
            for (const Segment& segment : track.segments) {
                const auto file = sessions::file_in_session(session, track, segment.file);
                pictures.push_back(PictureStream({.input = file_input_args(file)}).next({}).value());
            }
    return pictures;
}

const Bench reading("assistant: 24 pictures of a recorded screen, found and read", [] {
    const TemporaryFolder folder;
    Backend backend(
        {.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>(), .dev_mode = true});
    const auto call = [&](std::string_view method, const Json& args) {
        return parse_json(backend.router.dispatch(backend.context, method, args));
    };
    const auto session = from_value<RecordingSession>(
        call("media.dev_fixture_session", {{"seconds", 90}, {"tutorial", true}}));
    // As after "Procesar sesión"
    const Json copies = call("media.build_derivatives", {{"session_id", session.id}});
    while (from_value<Job>(call("jobs.get", {{"id", copies.at("id")}})).state != JobState::SUCCEEDED)
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    const Json created = call("media.edl_create", {{"session_id", session.id},
                                                   {"range", {{"start_ns", 0}, {"end_ns", 90'000'000'000}}},
                                                   {"aspect", "HORIZONTAL16X9"},
                                                   {"title", "Pantalla"}});
    Json map;
    const double ours = best_ms(
        [&] {
            map = call("media.assistant_screen_map", {{"edl_id", created.at("edl").at("id")}});
        },
        1);
    const auto pictures = pictures_of(session);
    const auto reader = backend.context.services.find<ScreenTextReader>();
    const auto frames = map.at("frames_read").to_number<std::size_t>();
    const double one_after_another = best_ms(
        [&] {
            for (std::size_t frame = 0; frame < frames; ++frame)
                reader->read(pictures[frame % pictures.size()], {}).get();
        },
        1);
    report("pictures", static_cast<double>(frames), "of 24");
    compare("beside their readings one after another", ours, one_after_another, 1.0 / 3);
});

}

}
