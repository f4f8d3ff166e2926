#pragma once

#include <string>
#include <string_view>

namespace vellamor
{

// A version-7 UUID. The ids that one run makes sort in the order in which they were made.
std::string new_id();

// Lower-case hexadecimal digits of random bytes, for tokens.
std::string random_hex(std::size_t bytes);

// Every id that becomes part of a path passes here: it may hold letters, digits, "-" and "_" only.
const std::string& as_path_part(const std::string& id);

}
