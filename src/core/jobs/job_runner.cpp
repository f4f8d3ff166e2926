#include "core/jobs/job_runner.h"

#include "core/context.h"
#include "core/id.h"
#include "core/jobs/jobs.h"
#include "core/time.h"

#include <spdlog/spdlog.h>

namespace vellamor
{

namespace
{

constexpr std::chrono::milliseconds LEAST_BETWEEN_REPORTS{200};
constexpr std::chrono::milliseconds BETWEEN_LOOKS_AT_THE_RECORDING{500};

const std::string ACTIVE_JOB =
    "SELECT id FROM jobs WHERE kind = ? AND subject = ? AND state IN ('QUEUED', 'RUNNING')";

struct StoredJob {
    std::string kind;
    std::optional<std::string> subject;
    std::string payload;
};
RECORD(StoredJob, kind, subject, payload)

std::map<JobClass, int> slot_counts()
{
    return {{JobClass::HEAVY, std::thread::hardware_concurrency() >= 12 ? 2 : 1},
            {JobClass::NETWORK, 4},
            {JobClass::LIGHT, 4}};
}

}

JobRunner::JobRunner(AppContext& context) : context(context)
{
    for (const auto& [job_class, count] : slot_counts())
        for (int slot = 0; slot < count; ++slot)
            slots.emplace_back(
                [this, job_class = job_class](const std::stop_token& stop) { serve(stop, job_class); });
}

JobRunner::~JobRunner()
{
    closing = true;
    // First, so that none starts a job which the others launch meanwhile and nobody would stop.
    for (std::jthread& slot : slots)
        slot.request_stop();
    std::vector<std::shared_ptr<Launched>> running;
    {
        const std::lock_guard lock(mutex);
        for (const auto& [id, job] : launched)
            running.push_back(job);
    }
    for (const auto& job : running)
        job->stop.request_stop();
    slots.clear();
}

void JobRunner::insert(const std::string& name, Kind kind)
{
    const std::lock_guard lock(mutex);
    kinds[name] = std::make_shared<const Kind>(std::move(kind));
}

std::shared_ptr<const JobRunner::Kind> JobRunner::kind_named(const std::string& name)
{
    const std::lock_guard lock(mutex);
    const auto kind = kinds.find(name);
    if (kind == kinds.end())
        throw AppError::internal("tipo de trabajo no registrado: " + name);
    return kind->second;
}

Job JobRunner::enqueue(const NewJob& request)
{
    const auto kind = kind_named(request.kind);
    const std::string id = new_id();
    const auto active = context.database.write([&](Transaction& transaction) {
        auto same = transaction.query_first<std::string>(ACTIVE_JOB, request.kind, request.subject);
        if (!same)
            transaction.execute(
                "INSERT INTO jobs (id, kind, class, title, state, project_id, subject, payload, "
                "created_at) VALUES (?, ?, ?, ?, 'QUEUED', ?, ?, ?, ?)",
                id, request.kind, kind->job_class, request.title, request.project_id, request.subject,
                request.payload, now_rfc3339());
        return same;
    });
    if (active)
        return jobs::get(context, *active);
    launch(std::make_shared<Launched>(Launched{id, kind, request.payload, {}}));
    return jobs::get(context, id);
}

Job JobRunner::retry(const std::string& id)
{
    auto job = context.database.write([&](Transaction& transaction) {
        const auto stored = transaction.query_first<StoredJob>("SELECT * FROM jobs WHERE id = ?", id);
        if (!stored)
            throw AppError::not_found("trabajo");
        if (transaction.execute(
                "UPDATE jobs SET state = 'QUEUED', attempt = attempt + 1, error = NULL, result = NULL, "
                "progress = NULL, step = NULL, started_at = NULL, finished_at = NULL WHERE id = ? AND "
                "state IN ('FAILED', 'CANCELLED', 'INTERRUPTED')",
                id) == 0)
            throw AppError::conflict(
                "Solo se pueden reintentar trabajos fallidos, cancelados o interrumpidos.");
        if (transaction.query_first<std::string>(ACTIVE_JOB + " AND id <> ?", stored->kind, stored->subject,
                                                 id))
            throw AppError::conflict("Ya hay otro trabajo igual en marcha.");
        parse_json(stored->payload);
        return std::make_shared<Launched>(Launched{id, kind_named(stored->kind), stored->payload, {}});
    });
    launch(std::move(job));
    return jobs::get(context, id);
}

Job JobRunner::cancel(const std::string& id)
{
    std::shared_ptr<Launched> job;
    bool was_waiting = false;
    {
        const std::lock_guard lock(mutex);
        if (const auto found = launched.find(id); found != launched.end()) {
            job = found->second;
            was_waiting = std::erase(waiting[job->kind->job_class], job) > 0;
        }
    }
    if (job)
        job->stop.request_stop();
    else
        context.database.execute(
            "UPDATE jobs SET state = 'CANCELLED', finished_at = ? WHERE id = ? AND state IN "
            "('QUEUED', 'RUNNING', 'INTERRUPTED')",
            now_rfc3339(), id);
    if (was_waiting)
        finish(job, {.state = JobState::CANCELLED});
    else
        publish_job(id);
    return jobs::get(context, id);
}

void JobRunner::publish_job(const std::string& id)
{
    reporter.post([this, id] {
        try {
            context.events.publish(jobs::get(context, id));
        } catch (const std::exception&) {
            // An event is a hint only: whoever needs the state reads it.
        }
    });
}

void JobRunner::launch(std::shared_ptr<Launched> job)
{
    const std::string id = job->id;
    {
        const std::lock_guard lock(mutex);
        launched[id] = job;
        waiting[job->kind->job_class].push_back(std::move(job));
    }
    work_came.notify_all();
    publish_job(id);
}

void JobRunner::serve(const std::stop_token& stop, JobClass job_class)
{
    std::unique_lock lock(mutex);
    auto& jobs = waiting[job_class];
    while (work_came.wait(lock, stop, [&] { return !jobs.empty(); }) && !stop.stop_requested()) {
        const auto job = std::move(jobs.front());
        jobs.pop_front();
        lock.unlock();
        finish(job, run(*job));
        lock.lock();
    }
}

JobRunner::Outcome JobRunner::run(const Launched& job)
{
    AppError error;
    try {
        wait_while_recording(job);
        if (context.database.execute("UPDATE jobs SET state = 'RUNNING', started_at = ?, step = NULL WHERE "
                                     "id = ? AND state = 'QUEUED'",
                                     now_rfc3339(), job.id) == 0)
            throw AppError::cancelled();
        publish_job(job.id);
        return {.state = JobState::SUCCEEDED,
                .result = job.kind->work(context, handle_for(job), job.payload)};
    } catch (const AppError& told) {
        error = told;
    } catch (...) {
        error = current_app_error();
        if (error.code == ErrorCode::INTERNAL)
            error.detail = "el trabajo terminó de forma anómala: " + error.detail.value_or("");
    }
    if (error.code == ErrorCode::CANCELLED || job.stop.stop_requested())
        return {.state = JobState::CANCELLED};
    return {.state = JobState::FAILED, .error = std::move(error)};
}

void JobRunner::wait_while_recording(const Launched& job)
{
    if (job.kind->job_class != JobClass::HEAVY || !context.recording_active)
        return;
    tell_step(job.id, JobState::QUEUED, {}, "En espera: hay una grabación en curso");
    while (context.recording_active)
        sleep_until(std::chrono::steady_clock::now() + BETWEEN_LOOKS_AT_THE_RECORDING, job.stop.get_token());
}

JobHandle JobRunner::handle_for(const Launched& job)
{
    struct LastReport {
        std::mutex mutex;
        Deadline at = Deadline::min();
    };

    const auto report = [this, id = job.id, last = std::make_shared<LastReport>()](
                            std::optional<double> fraction, const std::string& step) {
        const Deadline now = std::chrono::steady_clock::now();
        {
            const std::lock_guard lock(last->mutex);
            if (last->at != Deadline::min() && now - last->at < LEAST_BETWEEN_REPORTS)
                return;
            last->at = now;
        }
        tell_step(id, JobState::RUNNING, fraction, step);
    };
    return JobHandle(job.stop.get_token(), job.id, report);
}

void JobRunner::tell_step(const std::string& id, JobState state, std::optional<double> fraction,
                          const std::string& step)
{
    reporter.post([this, id, state, fraction, step] {
        try {
            context.database.execute("UPDATE jobs SET progress = ?, step = ? WHERE id = ? AND state = ?",
                                     fraction, step, id, state);
        } catch (const std::exception&) {
            // The job goes on all the same.
        }
    });
    publish_job(id);
}

void JobRunner::finish(const std::shared_ptr<Launched>& job, const Outcome& outcome)
{
    // What the end of the program cut short was not cancelled by anybody.
    if (closing && outcome.state != JobState::SUCCEEDED)
        return;
    try {
        context.database.execute(
            "UPDATE jobs SET state = ?, progress = iif(? IS NULL, progress, 1.0), result = ?, error = ?, "
            "finished_at = ? WHERE id = ?",
            outcome.state, outcome.result, outcome.result, outcome.error, now_rfc3339(), job->id);
    } catch (const std::exception& failure) {
        spdlog::error("no se pudo persistir el estado final del trabajo job={} error={}", job->id,
                      failure.what());
    }
    {
        const std::lock_guard lock(mutex);
        // A retry may have taken the place already.
        if (const auto found = launched.find(job->id); found != launched.end() && found->second == job)
            launched.erase(found);
    }
    publish_job(job->id);
}

}
