#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vellamor
{

// The number that these bytes of a picture's header stand for, of four at most.
std::uint32_t big_endian(std::string_view bytes);

// Fails for a PNG or JPEG of which a part is missing: every program would show it, with its lower rows blank.
void require_whole_picture(std::string_view picture);

// Of an animated PNG, its first picture alone: programs unpack all of them at once. Anything else as it is.
std::string still_picture(std::string_view picture);

}
