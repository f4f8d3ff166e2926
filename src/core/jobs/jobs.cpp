#include "core/jobs/jobs.h"

#include "core/time.h"

namespace vellamor::jobs
{

namespace
{

constexpr std::int64_t USUAL_LIMIT = 100;
constexpr std::int64_t MOST_JOBS = 500;

// A damaged error or result must not hide the job, nor a code that only a later version knows. Of two columns
// of one name the first counts.
const std::string SELECT_JOBS = fmt::format(
    "SELECT CASE WHEN json_valid(error) AND json_extract(error, '$.code') IN ('{}') AND json_type(error, "
    "'$.message') = 'text' THEN error END AS error, CASE WHEN json_valid(result) THEN result END AS result, "
    "* FROM jobs ",
    fmt::join(description<ErrorCode>.choices(), "', '"));

}

Job get(Queries& database, const std::string& id)
{
    if (auto job = database.query_first<Job>(SELECT_JOBS + "WHERE id = ?", id))
        return *std::move(job);
    throw AppError::not_found("trabajo");
}

std::vector<Job> list(Queries& database, const JobsListArgs& args)
{
    return database.query<Job>(
        SELECT_JOBS + "WHERE (? = 0 OR state IN ('QUEUED', 'RUNNING')) AND (? IS NULL OR subject = ?) "
                      "ORDER BY created_at DESC, id DESC LIMIT ?",
        args.only_active, args.subject, args.subject,
        std::clamp<std::int64_t>(args.limit.value_or(USUAL_LIMIT), 1, MOST_JOBS));
}

void mark_interrupted(Queries& database)
{
    database.execute(
        "UPDATE jobs SET state = 'INTERRUPTED', step = 'Interrumpido al cerrarse la aplicación', "
        "finished_at = ? WHERE state IN ('QUEUED', 'RUNNING')",
        now_rfc3339());
}

}
