#pragma once

#include "core/context.h"
#include "domain/records/sessions.h"

namespace vellamor::media
{

struct DevFixtureArgs {
    std::optional<std::uint32_t> seconds;
    bool with_screen = false;
    bool tutorial = false;
};
RECORD(DevFixtureArgs, seconds, DEFAULTED(with_screen), DEFAULTED(tutorial))

// For development: a finished recording without a camera, with a transcript and clips to look at.
RecordingSession make_example_session(AppContext& context, const DevFixtureArgs& args);

struct SyntheticSession {
    std::string title;
    std::uint32_t seconds = 24;
    std::uint32_t camera_width = 1280;
    std::uint32_t camera_height = 720;
    bool with_screen = false;
    // A screen with buttons, on which the clicks fall.
    bool tutorial = false;
    std::string project_id;
};

// Leaves the same files as a recording, and stores the session.
RecordingSession generate_session(AppContext& context, const SyntheticSession& wanted);

}
