#pragma once

#include "core/jobs/job_handle.h"
#include "core/jobs/job_kind.h"
#include "core/jobs/jobs.h"
#include "core/json.h"
#include "core/worker.h"

#include <condition_variable>
#include <deque>
#include <future>

namespace vellamor
{

class AppContext;

// Runs long work in the background, some jobs of each class at a time. A job's row is all that lasts of it.
//
//     context.jobs.add(CHECK, [](AppContext& context, const JobHandle& job, const IdArg& payload) {
//         return check(context, job, payload.id);
//     });
//     context.jobs.enqueue(CHECK, {.title = "Comprobar la copia", .subject = id}, {id});
class JobRunner
{
public:
    explicit JobRunner(AppContext& context);
    // Leaves what runs and waits as it stands, to be marked interrupted at the next start.
    ~JobRunner();

    // Says how the jobs of a kind are done. The function may leave out the payload.
    template <class Payload, class Result, class Function>
    void add(const JobKind<Payload, Result>& kind, Function work);

    // The new job, or the active one of the same kind and subject.
    template <class Payload, class Result>
    Job enqueue(const JobKind<Payload, Result>& kind, const NewJob& job, const Payload& payload = {})
    {
        return get(enqueue(kind.name, job, to_json(payload)).id);
    }

    // For a job that waits for others: queues the job, or finds the active one, and returns its result once
    // it is done. Its failure is thrown as it was. What was queued here is cancelled with the job that waits.
    template <class Payload, class Result>
    Result run(const JobHandle& waiting, const JobKind<Payload, Result>& kind, const NewJob& job,
               const Payload& payload = {})
    {
        const Json result = wait_for(waiting, enqueue(kind.name, job, to_json(payload)));
        if constexpr (!std::is_void_v<Result>)
            return from_value<Result>(result);
    }

    // As it is stored. One that has ended while its end can't be stored, as on a full disk, has ended all the
    // same.
    Job get(const std::string& id);
    std::vector<Job> list(const JobsListArgs& args);

    Job cancel(const std::string& id);
    Job retry(const std::string& id);

    // Tells everybody how the job stands now. Every change of its row is followed by this.
    void publish_job(const std::string& id);

    // What the jobs of each kind leave behind; null when that is nothing.
    std::map<std::string, const Type*> result_types();

private:
    // Takes the payload and returns the result, both as JSON.
    using Work = std::function<std::string(AppContext&, const JobHandle&, const std::string&)>;

    struct Kind {
        JobClass job_class;
        bool only_waits_for_others;
        const Type* result;
        Work work;
    };

    struct Report {
        std::optional<double> fraction;
        // Empty when the one before stays.
        std::string step;
    };

    // One try at a job. What it writes into the job's row counts only as long as there was no other since.
    struct Launched {
        std::string id;
        std::uint32_t attempt;
        std::shared_ptr<const Kind> kind;
        std::string payload;
        std::stop_source stop = {};

        std::mutex mutex = {};
        Deadline last_report = Deadline::min();
        // Came too soon after the last one, and is written a little later.
        std::optional<Report> held_back = {};
        // The newest, whether it has been written or not.
        Report newest = {};
    };

    struct Outcome {
        JobState state{};
        std::optional<std::string> result;
        std::optional<AppError> error;
        std::string finished_at;
    };

    struct Queued {
        std::string id;
        bool is_new;
    };

    void insert(std::string_view name, Kind kind);
    std::shared_ptr<const Kind> kind_named(const std::string& name);
    Queued enqueue(std::string_view kind, const NewJob& job, std::string payload);
    Job with_end(Job job);
    Json wait_for(const JobHandle& waiting, const Queued& job);
    void launch(std::shared_ptr<Launched> job);
    void serve(const std::stop_token& stop, JobClass job_class);
    Outcome run(const std::shared_ptr<Launched>& job);
    void wait_while_recording(const Launched& job);
    JobHandle handle_for(const std::shared_ptr<Launched>& job);
    void report(const std::shared_ptr<Launched>& job, Report report);
    void tell(const Launched& job, JobState state, const Report& report);
    void finish(const std::shared_ptr<Launched>& job, Outcome outcome);

    AppContext& context;
    std::mutex mutex;
    std::condition_variable_any work_came;
    std::condition_variable_any work_ended;
    std::map<std::string, std::shared_ptr<const Kind>> kinds;
    // Until their final state is written, so that a cancellation reaches them.
    std::vector<std::shared_ptr<Launched>> launched;
    std::map<JobClass, std::deque<std::shared_ptr<Launched>>> waiting;
    // By the id of the job, until they can be stored.
    std::map<std::string, Outcome> unstored_ends;
    std::atomic<bool> closing = false;
    // Writes progress and reads what is published, one after the other: the last event tells the last state.
    Worker reporter;
    std::vector<std::jthread> slots;
    // Those that only wait for others, each on a thread of its own.
    std::vector<std::future<void>> without_slot;
};

template <class Payload, class Result, class Function>
void JobRunner::add(const JobKind<Payload, Result>& kind, Function work)
{
    const Type* result = nullptr;
    if constexpr (!std::is_void_v<Result>)
        result = &description<Result>;
    insert(kind.name, {kind.job_class, kind.only_waits_for_others, result,
                       [work = std::move(work)](AppContext& context, const JobHandle& job,
                                                const std::string& payload) -> std::string {
                           const auto call = [&]() -> Result {
                               if constexpr (std::is_invocable_v<Function, AppContext&, const JobHandle&>)
                                   return work(context, job);
                               else
                                   return work(context, job, from_json<Payload>(payload));
                           };
                           if constexpr (std::is_void_v<Result>) {
                               call();
                               return "null";
                           } else {
                               return to_json(call());
                           }
                       }});
}

}
