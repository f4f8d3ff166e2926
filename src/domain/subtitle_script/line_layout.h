#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// How subtitles, titles and cards are broken into lines.
namespace vellamor::subtitle_script
{

using Lines = std::vector<std::string>;

// Nothing when the words don't fit. Two lines become about equally long.
std::optional<Lines> layout_lines(const std::vector<std::string_view>& words, std::size_t longest,
                                  std::size_t most);

// Keeps the breaks that the text has, and breaks words that are longer than a line.
std::string wrap(std::string_view text, std::size_t longest);

}
