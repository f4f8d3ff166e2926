#pragma once

#include "privacy/pictures/picture_reader.h"

namespace vellamor::privacy
{

// All that can be read in a picture that stands still. There is time to look at it from all sides, and more
// closely than at those of a film.
struct StillReading {
    // The best one first. What is legible stands in more than one of them.
    std::vector<PictureText> texts;
    // False when there are lines of text that nobody could read.
    bool is_whole = true;
};

StillReading read_still(PictureReader& reader, const GreyPicture& picture, const std::stop_token& stop);

}
