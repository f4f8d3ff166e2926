#pragma once

#include <string_view>

namespace vellamor::spoken
{

// How much of what a text says another one says too, from 0 to 1. Stop words don't count.
double share_said_in(std::string_view text, std::string_view other);

}
