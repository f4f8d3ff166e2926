#pragma once

#include "core/records/arguments.h"
#include "core/records/jobs.h"

namespace vellamor
{

// A kind of job, declared once with what it takes and what it leaves behind:
//
//     inline constexpr JobKind<IdArg, Report> CHECK = {"area.check", JobClass::HEAVY};
//
// One that other components queue is declared in domain/records, beside its results.
template <class Payload = NoArgs, class Result = void>
struct JobKind {
    std::string_view name;
    JobClass job_class{};
    // Such a job takes no other's place, so that those for which it waits always have one.
    bool only_waits_for_others = false;
};

// What the user and the page are told of a job.
struct NewJob {
    std::string title;
    std::optional<std::string> project_id = {};
    // What it works on. Only one job of a kind is active for each subject.
    std::optional<std::string> subject = {};
};

}
