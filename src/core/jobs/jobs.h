#pragma once

#include "core/records/jobs.h"
#include "core/store/database.h"

namespace vellamor
{

struct JobsListArgs {
    bool only_active = false;
    std::optional<std::int64_t> limit;
    // What the jobs work on.
    std::optional<std::string> subject;
};
RECORD(JobsListArgs, DEFAULTED(only_active), limit, subject)

namespace jobs
{

Job get(Queries& database, const std::string& id);
// The newest first.
std::vector<Job> list(Queries& database, const JobsListArgs& args);
// For what a program that has ended left behind.
void mark_interrupted(Queries& database);

}

}
