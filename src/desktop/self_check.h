#pragma once

#include <optional>
#include <string>
#include <vector>

namespace vellamor::desktop
{

// With --comprobar-instalacion among its arguments the program only reports which of the tools that it needs
// are there, to the file named after it or else to its output. Returns the exit code then, and nothing
// otherwise.
std::optional<int> check_installation_if_asked(const std::vector<std::string>& arguments);

}
