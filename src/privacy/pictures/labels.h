#pragma once

#include "core/grey_picture.h"
#include "privacy/pictures/picture_text.h"

namespace vellamor::privacy
{

// The light things with an outline on which several lines are written: wristbands, stickers on a tube, the
// cover of a file. What is a patient's on them tells whose the rest is, read or not.
std::vector<NormRect> labels_in(const GreyPicture& picture, const PictureText& text);

}
