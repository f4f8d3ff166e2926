#pragma once

#include "domain/records/clicks.h"
#include "domain/records/clips.h"
#include "domain/records/sessions.h"
#include "domain/records/transcripts.h"

// What a recording made by the program itself shows and says. Patients in it are invented.
namespace vellamor::media
{

// Sources for ffmpeg's lavfi input, with 30 pictures a second.
std::string camera_test_pattern(std::uint32_t width, std::uint32_t height);
std::string screen_test_pattern(std::uint32_t width, std::uint32_t height);
// The places of its texts are those of 1920 x 1080.
std::string tutorial_screen_pattern(std::uint32_t width, std::uint32_t height);

// What the voice reads.
std::string spoken_text();

std::vector<ClickEvent> synthetic_clicks(const std::string& session_id, const std::string& track_id,
                                         double seconds, bool tutorial);
TimecodedTranscript synthetic_transcript(const std::string& session_id, double seconds);
std::vector<ClipCandidate> example_clips(const std::string& session_id, const TimecodedTranscript& transcript,
                                         double seconds);

}
