#pragma once

#include "core/files.h"
#include "core/json.h"
#include "core/text.h"

namespace vellamor::sessions
{

// The records of a text with one on each line. Lines that hold none are left out.
template <class T>
std::vector<T> parse_lines(std::string_view text)
{
    std::vector<T> records;
    for (const auto line : text::split(text, '\n')) {
        try {
            records.push_back(from_json<T>(line));
        } catch (const JsonError&) {
            // An empty line, or one that was never finished.
        }
    }
    return records;
}

// Empty when the file can't be read.
template <class T>
std::vector<T> read_lines(const std::filesystem::path& file)
{
    try {
        return parse_lines<T>(read_file(file));
    } catch (const std::system_error&) {
        return {};
    }
}

}
