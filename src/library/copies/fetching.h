#pragma once

#include "core/context.h"

namespace vellamor::library
{

struct ProjectFetchArgs {
    std::string id;
    // Its old folder, or the one that it has in a copy.
    std::string folder;
};
RECORD(ProjectFetchArgs, id, folder)

struct ProjectFetchResult {
    std::uint32_t copied = 0;
    std::vector<std::string> conflicts;
    // Recordings that lack files still.
    std::uint32_t incomplete = 0;
};
RECORD(ProjectFetchResult, copied, conflicts, incomplete)

// Copies into a project's folder what it lacks and another one has. A project without a folder gets one.
ProjectFetchResult fetch_files(AppContext& context, const JobHandle& job, const ProjectFetchArgs& args);

}
