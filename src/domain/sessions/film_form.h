#pragma once

#include "core/process/probed_file.h"
#include "domain/records/sessions.h"

#include <limits>

// Telephones keep their films lying on a side, with pixels that aren't square or in colours that few screens
// have. Whoever reads a recorded track reads it in this way, so that all see and hear the same.
namespace vellamor::sessions
{

// Notes down the size that is shown, and how the film is kept.
void take_form(Track& track, const ProbedFile& file);

// What ffmpeg has to do with the pictures of a track, which it sets upright by itself: filters for the front
// of a chain, or "null". Whoever needs no more than some height says so, since many colours take long.
std::string shown_picture(const Track& track,
                          std::uint32_t highest = std::numeric_limits<std::uint32_t>::max());
bool has_many_colors(const Track& track);

// Which of an input's streams is the sound of a track: "a:0".
std::string heard_stream(const Track& track);

}
