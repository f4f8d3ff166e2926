#pragma once

#include "core/grey_picture.h"
#include "domain/records/frame.h"

#include <future>
#include <stop_token>
#include <vector>

namespace vellamor
{

// Words that stand side by side in a picture.
struct ScreenPhrase {
    std::string text;
    NormRect rect;
    // How sure the reading is: 0 to 100.
    double confidence = 0;
    // Shows personal data, or a part of it, as the text of the whole picture tells.
    bool is_sensitive = false;
};

// Reads what is written in pictures, on this computer. The privacy component offers it; where nobody does,
// only what was clicked is known of a screen.
class ScreenTextReader
{
public:
    virtual ~ScreenTextReader() = default;

    // False as long as Tesseract is missing: no picture needs to be taken then.
    virtual bool is_available() const = 0;

    // Returns at once: as many pictures are read at a time as there are processors, and none is begun while a
    // recording runs. The future throws what went wrong. Whoever gives it up waits for the reading to end,
    // which a stop brings about.
    virtual std::future<std::vector<ScreenPhrase>> read(GreyPicture picture, std::stop_token stop) = 0;
};

}
