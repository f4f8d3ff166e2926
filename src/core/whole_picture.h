#pragma once

#include <string_view>

namespace vellamor
{

// Fails for a PNG or JPEG of which a part is missing: every program would show it, with its lower rows blank.
void require_whole_picture(std::string_view picture);

}
