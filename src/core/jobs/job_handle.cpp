#include "core/jobs/job_handle.h"

#include "core/error.h"

namespace vellamor
{

JobHandle::JobHandle(std::stop_token token, std::string id, Report report)
    : id(std::move(id)), token(std::move(token)), report(std::move(report))
{
}

bool JobHandle::progress(std::optional<double> fraction, const std::string& step) const
{
    if (report)
        report(fraction, step);
    return !is_cancelled();
}

void JobHandle::check_cancelled() const
{
    if (is_cancelled())
        throw AppError::cancelled();
}

JobHandle JobHandle::stretch(double from, double to, std::string step) const
{
    if (!report)
        return *this;
    return JobHandle(token, id,
                     [report = report, from, to, step = std::move(step)](std::optional<double> fraction,
                                                                         const std::string& own_step) {
                         // A part that can't tell stands at its start; a first part may leave it open.
                         if (fraction || from > 0)
                             fraction = from + (to - from) * fraction.value_or(0);
                         report(fraction, own_step.empty() ? step : own_step);
                     });
}

}
