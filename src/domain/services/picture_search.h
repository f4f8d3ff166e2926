#pragma once

#include "core/describe.h"

namespace vellamor
{

// Why nobody has searched a picture for patients' data, or not all of it. FAILED is a picture that is there,
// but on which the program that reads them has failed.
CHOICE(UnsearchedReason, NO_READER, RECORDING, MISSING, FAILED, PARTLY)

struct UnsearchedPicture {
    std::string path;
    UnsearchedReason reason{};
};
RECORD(UnsearchedPicture, path, reason)

// Tells more of the pictures that TextScanner couldn't search. The privacy component offers it.
class PictureSearch
{
public:
    virtual ~PictureSearch() = default;

    virtual UnsearchedReason why_unsearched(const std::string& path) = 0;
};

}
