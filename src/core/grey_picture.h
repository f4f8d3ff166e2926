#pragma once

#include <string>

namespace vellamor
{

// A picture to be looked at by a program: one byte for each pixel, row by row.
struct GreyPicture {
    int width = 0;
    int height = 0;
    std::string pixels;
};

}
