#pragma once

#include "core/grey_picture.h"

#include <cstdint>
#include <vector>

namespace vellamor::privacy
{

// Which letters of a video nobody has read yet. Pictures are read at some moments only, and a dialog may come
// and go between two of them.
class UnreadLooks
{
public:
    // Takes every picture. True when something vanishes with this one that stood for a while and was never
    // read: the picture before it shows it for the last time.
    bool vanish(std::int64_t at_ns, const GreyPicture& picture);
    // The picture that was taken last is being read.
    void note_reading();
    // Whether the last picture shows something that nobody has read.
    bool are_left() const;

private:
    struct Part {
        // When it began to look as it does.
        std::int64_t since_ns = 0;
        bool is_read = false;
        bool has_letters = false;
    };

    bool stand_in_a_row(const std::vector<bool>& parts) const;
    void begin(std::int64_t at_ns, const GreyPicture& picture, int column, int row);

    int columns = 0;
    int rows = 0;
    std::vector<Part> parts;
    // Each part as it began, so that what changes slowly is noticed too.
    GreyPicture looks;
};

}
