#pragma once

#include "core/describe.h"

namespace vellamor
{

// Characters that a post may have, for proposals made out of a recording.
struct PlatformLimits {
    std::uint32_t linkedin = 3000;
    std::uint32_t instagram = 2200;
    std::uint32_t x = 280;
    std::uint32_t facebook = 5000;
};
RECORD(PlatformLimits, linkedin, instagram, x, facebook)

// What a platform takes from a text publication. A limit of 0 is none; a threaded text is limited part by
// part.
struct PlatformTextSpec {
    std::string id;
    std::string label;
    std::uint32_t max_chars = 0;
    bool threaded = false;
    std::uint32_t max_hashtags = 0;
    bool include_references = false;
    std::string notes;
    std::string reviewed_on;
};
RECORD(PlatformTextSpec, id, label, max_chars, threaded, max_hashtags, include_references, notes, reviewed_on)

}
