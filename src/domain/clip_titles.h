#pragma once

#include "domain/records/clips.h"

// Titles that the program gave follow what is corrected in a recording's text. Those that somebody typed
// stay.
namespace vellamor::clips
{

void give_title(ClipCandidate& clip, std::string title);

// What the program calls the clip now, if this is one of its earlier titles.
std::optional<std::string> newer_title(const ClipCandidate& clip, const std::string& title);

}
