#pragma once

#include "core/error.h"

namespace vellamor
{

CHOICE(JobClass, HEAVY, NETWORK, LIGHT)
CHOICE(JobState, QUEUED, RUNNING, SUCCEEDED, FAILED, CANCELLED, INTERRUPTED)

struct Job {
    std::string id;
    std::string kind;
    JobClass class_{};
    std::string title;
    JobState state{};
    std::optional<double> progress;
    std::optional<std::string> step;
    std::optional<std::string> project_id;
    std::optional<std::string> subject;
    std::optional<AppError> error;
    std::optional<Json> result;
    std::uint32_t attempt = 1;
    bool cancellable = true;
    std::string created_at;
    std::optional<std::string> started_at;
    std::optional<std::string> finished_at;
};
RECORD(Job, id, kind, class_, title, state, progress, step, project_id, subject, error, result, attempt,
       cancellable, created_at, started_at, finished_at)

}
