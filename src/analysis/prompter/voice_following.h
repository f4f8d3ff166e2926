#pragma once

#include "analysis/prompter/script_follower.h"
#include "core/context.h"
#include "domain/records/sessions.h"

namespace vellamor::analysis
{

// A speaker and what he reads.
struct Reading {
    RecordingSession session;
    Track microphone;
    std::string script_id;
    ScriptFollower follower;
    // Of the speech program.
    std::filesystem::path model;
    std::string prompt;
};

// Tells the studio which word the speaker has reached, while he records and until a stop is asked for. Should
// the voice be lost, the studio is told that too.
void follow_voice(AppContext& context, const Reading& reading, const std::stop_token& stop);

// Removes what a program that was killed has left behind.
void clean_up_windows(const AppContext& context);

}
