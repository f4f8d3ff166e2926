#pragma once

#include "core/process/child_process.h"

namespace vellamor
{

// A new process in a group of its own, which ends when this program ends.
struct Spawned {
    pid_t process = 0;
    std::optional<FileHandle> input;
    std::optional<FileHandle> output;
    FileHandle errors;
};

Spawned spawn(const ChildProcess::Options& options);

// Before the number of a process that was spawned here can become somebody else's.
void forget_group(pid_t process);

}
