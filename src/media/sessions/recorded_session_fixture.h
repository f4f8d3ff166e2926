#pragma once

#include "core/context_fixture.h"
#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/sessions/session_folder.h"
#include "media/component.h"
#include "media/sessions/synthetic_session.h"

#include <fstream>

namespace vellamor::media
{

// For tests that need a recording: eight seconds of a small camera and a microphone.
class RecordedSession : public ContextFixture
{
protected:
    RecordedSession() { register_component(context, router); }

    std::filesystem::path file(std::size_t track, std::size_t segment) const
    {
        const Track& recorded = session.tracks[track];
        return sessions::file_in_session(session, recorded, recorded.segments[segment].file);
    }

    static void overwrite(const std::filesystem::path& path)
    {
        const auto size = std::filesystem::file_size(path);
        std::ofstream(path) << std::string(size, 'x');
    }

    std::string argument() const { return R"({"session_id": ")" + session.id + "\"}"; }

    // What a method has started, once it has ended.
    Job done(std::string_view method)
    {
        return wait_for_job(call<Job>(method, argument()).id, [](const Job& job) {
            return job.state != JobState::QUEUED && job.state != JobState::RUNNING;
        });
    }

    const Project project = projects::create(context, {.name = "Vacunación 50% menos"});
    const RecordingSession session = generate_session(context, {.title = "Prueba",
                                                                .seconds = 8,
                                                                .camera_width = 160,
                                                                .camera_height = 90,
                                                                .project_id = project.id});
};

}
