#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

namespace vellamor::asr
{

struct Options {
    std::string mode;
    std::optional<std::string> model;
    std::optional<std::string> wav;
    std::string language = "es";
    std::optional<std::string> prompt_file;
    std::int32_t threads = 1;
};

// Takes the arguments after the program's name.
Options read_options(std::span<const char* const> arguments);

}
