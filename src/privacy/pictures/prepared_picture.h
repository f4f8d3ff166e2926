#pragma once

#include "core/grey_picture.h"

namespace vellamor::privacy
{

// The picture as Tesseract reads it best, which is trained on printed pages: twice as large, since letters on
// a screen are too small for it, and dark on light.
GreyPicture prepared(const GreyPicture& picture);

// A pixel for each square of so many, as grey as they are together.
GreyPicture shrunk(const GreyPicture& picture, int by);

// The picture with faint letters as dark as all others, and so with specks. For a second reading.
GreyPicture with_dark_letters(const GreyPicture& picture);

}
