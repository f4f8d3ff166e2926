#include "core/jobs/job_runner.h"

#include "core/context.h"
#include "core/id.h"
#include "core/records/events.h"
#include "core/time.h"

#include <spdlog/spdlog.h>

namespace vellamor
{

namespace
{

constexpr std::chrono::milliseconds LEAST_BETWEEN_REPORTS{200};
constexpr std::chrono::milliseconds BETWEEN_LOOKS_AT_THE_RECORDING{500};
constexpr std::chrono::milliseconds BETWEEN_LOOKS_AT_UNDISTURBED_WORK{50};
constexpr std::chrono::seconds BETWEEN_TRIES_TO_TELL{1};

const std::string ACTIVE_JOB =
    "SELECT id FROM jobs WHERE kind = ? AND subject = ? AND state IN ('QUEUED', 'RUNNING')";

struct StoredJob {
    std::string kind;
    std::optional<std::string> subject;
    std::string payload;
    std::uint32_t attempt = 0;
};
RECORD(StoredJob, kind, subject, payload, attempt)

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
    const auto running = [&] {
        const std::lock_guard lock(mutex);
        return launched;
    }();
    for (const auto& job : running)
        job->stop.request_stop();
    without_slot.clear();
    slots.clear();
}

void JobRunner::insert(std::string_view name, Kind kind)
{
    const std::lock_guard lock(mutex);
    kinds[std::string(name)] = std::make_shared<const Kind>(std::move(kind));
}

std::shared_ptr<const JobRunner::Kind> JobRunner::kind_named(const std::string& name)
{
    const std::lock_guard lock(mutex);
    const auto kind = kinds.find(name);
    if (kind == kinds.end())
        throw AppError::internal("tipo de trabajo no registrado: " + name);
    return kind->second;
}

std::map<std::string, const Type*> JobRunner::result_types()
{
    const std::lock_guard lock(mutex);
    std::map<std::string, const Type*> types;
    for (const auto& [name, kind] : kinds)
        types.emplace(name, kind->result);
    return types;
}

JobRunner::Queued JobRunner::enqueue(std::string_view kind_name, const NewJob& job, std::string payload)
{
    const auto kind = kind_named(std::string(kind_name));
    const std::string id = new_id();
    const auto active = context.database.write([&](Transaction& transaction) {
        auto same = transaction.query_first<std::string>(ACTIVE_JOB, kind_name, job.subject);
        if (!same)
            transaction.execute(
                "INSERT INTO jobs (id, kind, class, title, state, project_id, subject, payload, "
                "created_at) VALUES (?, ?, ?, ?, 'QUEUED', ?, ?, ?, ?)",
                id, kind_name, kind->job_class, job.title, job.project_id, job.subject, payload,
                now_rfc3339());
        return same;
    });
    if (active)
        return {.id = *active, .is_new = false};
    launch(std::make_shared<Launched>(id, 1, kind, std::move(payload)));
    return {.id = id, .is_new = true};
}

Job JobRunner::get(const std::string& id)
{
    return with_end(jobs::get(context, id));
}

std::vector<Job> JobRunner::list(const JobsListArgs& args)
{
    std::vector<Job> jobs;
    for (Job& stored : jobs::list(context, args)) {
        Job job = with_end(std::move(stored));
        if (!args.only_active || job.state == JobState::QUEUED || job.state == JobState::RUNNING)
            jobs.push_back(std::move(job));
    }
    return jobs;
}

Job JobRunner::with_end(Job job)
{
    const std::lock_guard lock(mutex);
    const auto end = unstored_ends.find(job.id);
    if (end == unstored_ends.end() || (job.state != JobState::QUEUED && job.state != JobState::RUNNING))
        return job;
    const Outcome& outcome = end->second;
    job.state = outcome.state;
    job.error = outcome.error;
    job.finished_at = outcome.finished_at;
    if (outcome.result) {
        job.result = parse_json(*outcome.result);
        job.progress = 1;
    }
    return job;
}

Json JobRunner::wait_for(const JobHandle& waiting_job, const Queued& queued)
{
    const auto is_launched = [&] {
        return std::ranges::find(launched, queued.id, &Launched::id) != launched.end() &&
               !unstored_ends.contains(queued.id);
    };
    Job job;
    do {
        std::unique_lock lock(mutex);
        // Somebody else may have stored the job and not launched it yet.
        work_ended.wait_for(lock, waiting_job.token, std::chrono::milliseconds(100),
                            [&] { return !is_launched(); });
        if (!waiting_job.is_cancelled() && is_launched())
            continue;
        lock.unlock();
        if (waiting_job.is_cancelled()) {
            // At the end of the program it stays as it is.
            if (queued.is_new && !closing)
                cancel(queued.id);
            throw AppError::cancelled();
        }
        job = get(queued.id);
    } while (job.state == JobState::QUEUED || job.state == JobState::RUNNING);
    if (job.error)
        throw *std::move(job.error);
    if (job.state != JobState::SUCCEEDED)
        throw AppError::cancelled();
    return std::move(job.result).value_or(Json());
}

Job JobRunner::retry(const std::string& id)
{
    const bool has_unstored_end = [&] {
        const std::lock_guard lock(mutex);
        return unstored_ends.contains(id);
    }();
    auto job = context.database.write([&](Transaction& transaction) {
        if (!transaction.query_first<std::string>("SELECT id FROM jobs WHERE id = ?", id))
            throw AppError::not_found("trabajo");
        if (transaction.execute(
                "UPDATE jobs SET state = 'QUEUED', attempt = attempt + 1, error = NULL, result = NULL, "
                "progress = NULL, step = NULL, started_at = NULL, finished_at = NULL WHERE id = ? AND "
                "(state IN ('FAILED', 'CANCELLED', 'INTERRUPTED') OR ?)",
                id, has_unstored_end) == 0)
            throw AppError::conflict(
                "Solo se pueden reintentar trabajos fallidos, cancelados o interrumpidos.");
        const auto stored = transaction.query_first<StoredJob>("SELECT * FROM jobs WHERE id = ?", id).value();
        if (transaction.query_first<std::string>(ACTIVE_JOB + " AND id <> ?", stored.kind, stored.subject,
                                                 id))
            throw AppError::conflict("Ya hay otro trabajo igual en marcha.");
        parse_json(stored.payload);
        return std::make_shared<Launched>(id, stored.attempt, kind_named(stored.kind), stored.payload);
    });
    {
        const std::lock_guard lock(mutex);
        unstored_ends.erase(id);
    }
    launch(std::move(job));
    return get(id);
}

Job JobRunner::cancel(const std::string& id)
{
    std::vector<std::shared_ptr<Launched>> running;
    {
        const std::lock_guard lock(mutex);
        for (const auto& job : launched)
            if (job->id == id)
                running.push_back(job);
        for (const auto& job : running)
            if (std::erase(waiting[job->kind->job_class], job) > 0)
                std::erase(launched, job);
    }
    for (const auto& job : running)
        job->stop.request_stop();
    // One that runs tells its end itself. One that is queued never begins, whether it has been launched yet
    // or not.
    context.database.execute(
        "UPDATE jobs SET state = 'CANCELLED', finished_at = ? WHERE id = ? AND (state IN ('QUEUED', "
        "'INTERRUPTED') OR (state = 'RUNNING' AND ?))",
        now_rfc3339(), id, running.empty());
    work_ended.notify_all();
    publish_job(id);
    return get(id);
}

void JobRunner::publish_job(const std::string& id)
{
    reporter.post([this, id] {
        try {
            publish(context.events, get(id));
        } catch (const std::exception&) {
            // An event is a hint only: whoever needs the state reads it.
        }
    });
}

void JobRunner::launch(std::shared_ptr<Launched> job)
{
    {
        const std::lock_guard lock(mutex);
        launched.push_back(job);
        if (job->kind->only_waits_for_others) {
            std::erase_if(without_slot, [](const std::future<void>& ended) {
                return ended.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
            });
            if (!closing)
                without_slot.push_back(
                    std::async(std::launch::async, [this, job] { finish(job, run(job)); }));
        } else {
            waiting[job->kind->job_class].push_back(job);
        }
    }
    work_came.notify_all();
    publish_job(job->id);
}

void JobRunner::serve(const std::stop_token& stop, JobClass job_class)
{
    std::unique_lock lock(mutex);
    auto& jobs = waiting[job_class];
    while (work_came.wait(lock, stop, [&] { return !jobs.empty(); }) && !stop.stop_requested()) {
        const auto job = std::move(jobs.front());
        jobs.pop_front();
        lock.unlock();
        finish(job, run(job));
        lock.lock();
    }
}

JobRunner::Outcome JobRunner::run(const std::shared_ptr<Launched>& job)
{
    AppError error;
    try {
        wait_while_recording(*job);
        while (context.undisturbed)
            sleep_until(std::chrono::steady_clock::now() + BETWEEN_LOOKS_AT_UNDISTURBED_WORK,
                        job->stop.get_token());
        if (context.database.execute("UPDATE jobs SET state = 'RUNNING', started_at = ?, step = NULL WHERE "
                                     "id = ? AND attempt = ? AND state = 'QUEUED'",
                                     now_rfc3339(), job->id, job->attempt) == 0)
            throw AppError::cancelled();
        publish_job(job->id);
        return {.state = JobState::SUCCEEDED,
                .result = job->kind->work(context, handle_for(job), job->payload)};
    } catch (const AppError& told) {
        error = told;
    } catch (...) {
        error = current_app_error();
        if (error.code == ErrorCode::INTERNAL)
            error.detail = "el trabajo terminó de forma anómala: " + error.detail.value_or("");
    }
    if (error.code == ErrorCode::CANCELLED || job->stop.stop_requested())
        return {.state = JobState::CANCELLED};
    return {.state = JobState::FAILED, .error = std::move(error)};
}

void JobRunner::wait_while_recording(const Launched& job)
{
    if (job.kind->job_class != JobClass::HEAVY || job.kind->only_waits_for_others ||
        !context.recording_active)
        return;
    tell(job, JobState::QUEUED, {.fraction = {}, .step = "En espera: hay una grabación en curso"});
    while (context.recording_active)
        sleep_until(std::chrono::steady_clock::now() + BETWEEN_LOOKS_AT_THE_RECORDING, job.stop.get_token());
}

JobHandle JobRunner::handle_for(const std::shared_ptr<Launched>& job)
{
    return JobHandle(job->stop.get_token(), job->id,
                     [this, job](std::optional<double> fraction, const std::string& step) {
                         report(job, {fraction, step});
                     });
}

// The first of several reports is told at once, and after 200 ms the last of the others.
void JobRunner::report(const std::shared_ptr<Launched>& job, Report report)
{
    const Deadline now = std::chrono::steady_clock::now();
    {
        const std::lock_guard lock(job->mutex);
        job->newest = {report.fraction, report.step.empty() ? job->newest.step : report.step};
        if (job->last_report == Deadline::min() || now - job->last_report >= LEAST_BETWEEN_REPORTS) {
            job->last_report = now;
        } else {
            const bool will_be_told = job->held_back.has_value();
            if (will_be_told && report.step.empty())
                report.step = job->held_back->step;
            job->held_back = std::move(report);
            if (!will_be_told)
                reporter.post_at(job->last_report + LEAST_BETWEEN_REPORTS, [this, job] {
                    std::optional<Report> last;
                    {
                        const std::lock_guard lock(job->mutex);
                        last = std::exchange(job->held_back, {});
                        job->last_report = std::chrono::steady_clock::now();
                    }
                    if (last)
                        tell(*job, JobState::RUNNING, *last);
                });
            return;
        }
    }
    tell(*job, JobState::RUNNING, report);
}

// Only while the job is in the state.
void JobRunner::tell(const Launched& job, JobState state, const Report& report)
{
    reporter.post([this, id = job.id, attempt = job.attempt, state, report] {
        try {
            context.database.execute("UPDATE jobs SET progress = ?, step = iif(? = '', step, ?) WHERE id = ? "
                                     "AND attempt = ? AND state = ?",
                                     report.fraction, report.step, report.step, id, attempt, state);
        } catch (const std::exception&) {
            // The job goes on all the same.
        }
    });
    publish_job(job.id);
}

void JobRunner::finish(const std::shared_ptr<Launched>& job, Outcome outcome)
{
    // What the end of the program cut short was not cancelled by anybody.
    if (closing && outcome.state != JobState::SUCCEEDED)
        return;
    if (outcome.finished_at.empty())
        outcome.finished_at = now_rfc3339();
    // What was reported last may still wait to be written, and would come too late.
    const Report last = [&] {
        const std::lock_guard lock(job->mutex);
        job->held_back.reset();
        return job->newest;
    }();
    try {
        context.database.execute(
            "UPDATE jobs SET state = ?, progress = iif(? IS NULL, coalesce(?, progress), 1.0), step = iif(? "
            "= "
            "'', step, ?), result = ?, error = ?, finished_at = ? WHERE id = ? AND attempt = ? AND state IN "
            "('QUEUED', 'RUNNING')",
            outcome.state, outcome.result, last.fraction, last.step, last.step, outcome.result, outcome.error,
            outcome.finished_at, job->id, job->attempt);
    } catch (const std::exception& failure) {
        spdlog::error("no se pudo persistir el estado final del trabajo job={} error={}", job->id,
                      failure.what());
        if (closing)
            return;
        // Often the disk is full. Whoever waits for it learns of its end all the same.
        const bool is_news = [&] {
            const std::lock_guard lock(mutex);
            return unstored_ends.emplace(job->id, outcome).second;
        }();
        if (is_news) {
            work_ended.notify_all();
            publish_job(job->id);
        }
        reporter.post_at(std::chrono::steady_clock::now() + BETWEEN_TRIES_TO_TELL,
                         [this, job, outcome] { finish(job, outcome); });
        return;
    }
    {
        const std::lock_guard lock(mutex);
        std::erase(launched, job);
        unstored_ends.erase(job->id);
    }
    work_ended.notify_all();
    publish_job(job->id);
}

}
