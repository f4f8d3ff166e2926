#pragma once

#include "core/json.h"

namespace vellamor::ai
{

// The JSON objects and lists within a text, the longest first: models write a sentence before and after what
// they were asked for, put it into a fence, or leave a comma behind the last entry.
std::vector<Json> json_within(std::string_view text);

}
