#pragma once

#include "core/grey_picture.h"
#include "domain/records/frame.h"

#include <vector>

namespace vellamor::privacy
{

// How far text lies askew in a picture, as in a photograph of a paper. Quarter turns are none of it.
struct Slant {
    // From -45 to 45, clockwise.
    double degrees = 0;
    // How much clearer its lines are at this angle than straight across: 1 for text that lies straight.
    double clearness = 1;

    // Letters that lie less askew are read as they are. What has no lines looks alike from everywhere.
    bool matters() const;
};

Slant slant_of(const GreyPicture& picture);

// Where lines lie askew in a picture that as a whole lies straight: a photographed paper beside other text.
std::vector<NormRect> parts_askew(const GreyPicture& picture);

// The whole of it, turned back by so much around its middle, on white.
GreyPicture straightened(const GreyPicture& picture, double degrees);

// Where a place of the straightened picture lies in the picture itself.
NormRect place_before(const NormRect& place, const GreyPicture& picture, double degrees);

}
