#pragma once

#include "core/jobs/job_handle.h"
#include "core/json.h"
#include "core/records/jobs.h"
#include "core/worker.h"

#include <condition_variable>

namespace vellamor
{

class AppContext;

struct NewJob {
    std::string kind;
    std::string title;
    std::optional<std::string> project_id = {};
    // What it works on. Only one job of a kind is active for each subject.
    std::optional<std::string> subject = {};
    // JSON for the function of its kind.
    std::string payload = "null";
};

// Runs long work in the background, some jobs of each class at a time. A job's row is all that lasts of it.
//
//     context.jobs.add("media.ingest", JobClass::HEAVY,
//                      [](AppContext& context, const JobHandle& job, const IngestPayload& payload) {
//                          return ingest(context, job, payload.session_id);
//                      });
class JobRunner
{
public:
    explicit JobRunner(AppContext& context);
    // Leaves what runs and waits as it stands, to be marked interrupted at the next start.
    ~JobRunner();

    // A kind's function may leave out the payload and return nothing.
    template <class Function>
    void add(const std::string& kind, JobClass job_class, Function work)
    {
        add(kind, job_class, std::function(std::move(work)));
    }

    // The new job, or the active one of the same kind and subject.
    Job enqueue(const NewJob& request);
    Job cancel(const std::string& id);
    Job retry(const std::string& id);

    // Tells everybody how the job stands now. Every change of its row is followed by this.
    void publish_job(const std::string& id);

private:
    // Takes the payload and returns the result, both as JSON.
    using Work = std::function<std::string(AppContext&, const JobHandle&, const std::string&)>;

    struct Kind {
        JobClass job_class;
        Work work;
    };

    struct Launched {
        std::string id;
        std::shared_ptr<const Kind> kind;
        std::string payload;
        std::stop_source stop;
    };

    struct Outcome {
        JobState state{};
        std::optional<std::string> result;
        std::optional<AppError> error;
    };

    template <class Result>
    void add(const std::string& kind, JobClass job_class,
             std::function<Result(AppContext&, const JobHandle&)> work)
    {
        add(kind, job_class,
            std::function([work = std::move(work)](AppContext& context, const JobHandle& job, const Json&) {
                return work(context, job);
            }));
    }

    template <class Result, class Payload>
    void add(const std::string& kind, JobClass job_class,
             std::function<Result(AppContext&, const JobHandle&, const Payload&)> work)
    {
        insert(kind, {job_class,
                      [work = std::move(work)](AppContext& context, const JobHandle& job,
                                               const std::string& payload) -> std::string {
                          const auto input = from_json<Payload>(payload);
                          if constexpr (std::is_void_v<Result>) {
                              work(context, job, input);
                              return "null";
                          } else {
                              return to_json(work(context, job, input));
                          }
                      }});
    }

    void insert(const std::string& name, Kind kind);
    std::shared_ptr<const Kind> kind_named(const std::string& name);
    void launch(std::shared_ptr<Launched> job);
    void serve(const std::stop_token& stop, JobClass job_class);
    Outcome run(const Launched& job);
    void wait_while_recording(const Launched& job);
    JobHandle handle_for(const Launched& job);
    // Only while the job is in the state.
    void tell_step(const std::string& id, JobState state, std::optional<double> fraction,
                   const std::string& step);
    void finish(const std::shared_ptr<Launched>& job, const Outcome& outcome);

    AppContext& context;
    std::mutex mutex;
    std::condition_variable_any work_came;
    std::map<std::string, std::shared_ptr<const Kind>> kinds;
    // Until their final state is written, so that a cancellation reaches them.
    std::map<std::string, std::shared_ptr<Launched>> launched;
    std::map<JobClass, std::deque<std::shared_ptr<Launched>>> waiting;
    std::atomic<bool> closing = false;
    // Writes progress and reads what is published, one after the other: the last event tells the last state.
    Worker reporter;
    std::vector<std::jthread> slots;
};

}
