#pragma once

#include "core/context.h"

namespace vellamor::analysis
{

// The name of a file by which another program is told something, or tells it. The file goes with its owner.
class ScratchFile
{
public:
    ScratchFile(const AppContext& context, std::string_view ending);
    ~ScratchFile();
    ScratchFile(const ScratchFile&) = delete;
    ScratchFile& operator=(const ScratchFile&) = delete;

    const std::filesystem::path path;
};

// Those that a program that was killed has left behind.
void remove_scratch_files(const AppContext& context);

}
