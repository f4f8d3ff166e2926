#pragma once

#include "core/files.h"
#include "screen/pictures.h"

namespace vellamor::screen
{

// Where programs get the pictures. Made before anybody is told of it, so that none comes too early.
FileHandle listen_at(const std::string& socket);

// Gives everybody who connects what is shown, at an even rate, whether or not it has changed. Never returns.
// Each picture bears its time since the computer's start; one that somebody is too slow for is left out.
[[noreturn]] void serve_pictures(const FileHandle& listener, const Pictures& pictures, const SharedPart& part,
                                 double fps);

// The stream's beginning and that of each picture, in Matroska's form.
std::string stream_start(const SharedPart& part, double fps);
std::string picture_start(std::size_t size, std::chrono::nanoseconds time);

}
