#pragma once

#include <cstdio>

namespace vellamor
{

// From now on the program writes what happens to the given file, in as much detail as VELLAMOR_LOG asks for:
// "debug", "info", "warn", "error" or "off".
void start_logging(std::FILE* target);

}
