#include "core/context_fixture.h"
#include "core/jobs/jobs.h"
#include "core/process/tools.h"

#include <latch>

namespace vellamor
{

namespace
{

using namespace std::chrono_literals;

struct Number {
    int value = 0;
};
RECORD(Number, value)

class JobRunnerTest : public ContextFixture
{
protected:
    // Follows the events, as the page does.
    Job wait_for(const std::string& id, const std::function<bool(const Job&)>& reached)
    {
        Job job = jobs::get(context, id);
        while (!reached(job)) {
            const auto received = subscription.next({}, 60s);
            if (!received)
                throw std::runtime_error("the job never got there");
            if (const auto* updated = std::get_if<Job>(received->event.get()); updated && updated->id == id)
                job = *updated;
        }
        return job;
    }

    Job wait_for(const std::string& id, JobState state)
    {
        return wait_for(id, [&](const Job& job) { return job.state == state; });
    }
};

}

TEST_F(JobRunnerTest, JobRunsWithItsPayloadAndLeavesItsResult)
{
    std::latch seen(1);
    context.jobs.add("test.double", JobClass::LIGHT,
                     [&](AppContext&, const JobHandle& job, const Number& number) {
                         job.progress(0.25, "Contando");
                         seen.wait();
                         return Number{2 * number.value};
                     });
    const Job queued = context.jobs.enqueue(
        {.kind = "test.double", .title = "Doblar", .project_id = "p", .payload = to_json(Number{21})});
    EXPECT_EQ(wait_for(queued.id, [](const Job& job) { return job.progress == 0.25; }).step, "Contando");
    seen.count_down();
    const Job done = wait_for(queued.id, JobState::SUCCEEDED);
    EXPECT_EQ(to_json(done.result), R"({"value":42})");
    EXPECT_EQ(done.progress, 1);
    EXPECT_EQ(done.title, "Doblar");
    EXPECT_EQ(done.project_id, "p");
    EXPECT_EQ(done.class_, JobClass::LIGHT);
    EXPECT_TRUE(done.started_at && done.finished_at);

    EXPECT_THROW(context.jobs.enqueue({.kind = "test.unknown", .title = ""}), AppError);
    EXPECT_EQ(jobs::list(context, {}).size(), 1);
}

TEST_F(JobRunnerTest, ProgressIsToldAFewTimesASecondAtMost)
{
    std::chrono::steady_clock::duration taken{};
    context.jobs.add("test.chatty", JobClass::LIGHT, [&](AppContext&, const JobHandle& job) {
        const auto start = std::chrono::steady_clock::now();
        for (int report = 0; report < 500; ++report)
            job.progress(report / 500.0, "Contando");
        taken = std::chrono::steady_clock::now() - start;
    });
    const std::string id = context.jobs.enqueue({.kind = "test.chatty", .title = ""}).id;
    while (jobs::get(context, id).state != JobState::SUCCEEDED)
        std::this_thread::sleep_for(1ms);

    // Events come in order: once another job is told, all of this one has been.
    context.jobs.add("test.quiet", JobClass::LIGHT, [](AppContext&, const JobHandle&) {});
    context.jobs.enqueue({.kind = "test.quiet", .title = ""});
    int told = 0;
    while (std::get<Job>(*subscription.next({}, 60s).value().event).id == id)
        ++told;
    // Queued, running, the first report and the end, and one more for every 200 ms.
    EXPECT_LE(told, 4 + taken / 200ms);
}

TEST_F(JobRunnerTest, FailureIsKeptWithTheJob)
{
    context.jobs.add("test.refuse", JobClass::LIGHT,
                     [](AppContext&, const JobHandle&) { throw AppError::conflict("No"); });
    context.jobs.add("test.crash", JobClass::LIGHT,
                     [](AppContext&, const JobHandle&) { throw std::logic_error("oops"); });
    const Job refused = context.jobs.enqueue({.kind = "test.refuse", .title = ""});
    EXPECT_EQ(wait_for(refused.id, JobState::FAILED).error->message, "No");
    const Job crashed = context.jobs.enqueue({.kind = "test.crash", .title = ""});
    EXPECT_EQ(wait_for(crashed.id, JobState::FAILED).error->detail,
              "el trabajo terminó de forma anómala: oops");

    for (const char* damaged : {"x", R"({"code":"FROM_A_LATER_VERSION","message":""})"}) {
        context.database.execute("UPDATE jobs SET error = ?, result = '{' WHERE id = ?", damaged, refused.id);
        EXPECT_EQ(jobs::get(context, refused.id).error, std::nullopt);
    }
}

TEST_F(JobRunnerTest, SubjectHasOneActiveJobOfAKind)
{
    std::latch finish(1);
    for (const char* kind : {"test.a", "test.b"})
        context.jobs.add(kind, JobClass::LIGHT, [&](AppContext&, const JobHandle&) { finish.wait(); });

    std::mutex mutex;
    std::set<std::string> ids;
    {
        std::vector<std::jthread> clicks;
        for (int click = 0; click < 20; ++click)
            clicks.emplace_back([&] {
                const Job job = context.jobs.enqueue({.kind = "test.a", .title = "", .subject = "s"});
                const std::lock_guard lock(mutex);
                ids.insert(job.id);
            });
    }
    EXPECT_EQ(ids.size(), 1);
    const auto other = context.jobs.enqueue({.kind = "test.b", .title = "", .subject = "s"});
    EXPECT_NE(other.id, *ids.begin());
    finish.count_down();
    wait_for(*ids.begin(), JobState::SUCCEEDED);
    const Job next = context.jobs.enqueue({.kind = "test.a", .title = "", .subject = "s"});
    EXPECT_NE(next.id, *ids.begin());
    // Both use what this test holds.
    wait_for(other.id, JobState::SUCCEEDED);
    wait_for(next.id, JobState::SUCCEEDED);
}

TEST_F(JobRunnerTest, RetriesAtTheSameMomentRunTheJobOnce)
{
    std::atomic<int> runs = 0;
    std::atomic<bool> fails = true;
    std::latch finish(1);
    context.jobs.add("test.flaky", JobClass::LIGHT, [&](AppContext&, const JobHandle&) {
        ++runs;
        if (fails)
            throw AppError::conflict("No");
        finish.wait();
    });
    const NewJob request = {.kind = "test.flaky", .title = "", .subject = "s"};
    const Job job = context.jobs.enqueue(request);
    wait_for(job.id, JobState::FAILED);
    fails = false;

    std::atomic<int> accepted = 0;
    std::atomic<int> refused = 0;
    {
        std::vector<std::jthread> clicks;
        for (int click = 0; click < 20; ++click)
            clicks.emplace_back([&] {
                try {
                    context.jobs.retry(job.id);
                    ++accepted;
                } catch (const AppError& error) {
                    refused += error.code == ErrorCode::CONFLICT;
                }
            });
    }
    EXPECT_EQ(accepted, 1);
    EXPECT_EQ(refused, 19);
    finish.count_down();
    EXPECT_EQ(wait_for(job.id, JobState::SUCCEEDED).attempt, 2);
    EXPECT_EQ(runs, 2);

    // Nor beside another job that does the same.
    const Job first = context.jobs.enqueue(request);
    wait_for(first.id, JobState::SUCCEEDED);
    context.database.execute("UPDATE jobs SET state = 'FAILED' WHERE id = ?", first.id);
    context.database.execute("UPDATE jobs SET state = 'RUNNING' WHERE id = ?", job.id);
    EXPECT_THROW(context.jobs.retry(first.id), AppError);
    EXPECT_EQ(jobs::get(context, first.id).attempt, 1);
}

TEST_F(JobRunnerTest, CancellationReachesAJobInEveryState)
{
    context.jobs.add("test.tool", JobClass::HEAVY, [](AppContext&, const JobHandle& job) {
        job.progress(0, "En marcha");
        run_tool({.program = "/bin/sleep", .arguments = {"100"}}, {.stop = job.token});
    });
    const Job running = context.jobs.enqueue({.kind = "test.tool", .title = ""});
    wait_for(running.id, [](const Job& job) { return job.step == "En marcha"; });
    // The heavy jobs' places may be two.
    const Job second = context.jobs.enqueue({.kind = "test.tool", .title = ""});
    const Job waiting = context.jobs.enqueue({.kind = "test.tool", .title = ""});

    EXPECT_EQ(context.jobs.cancel(waiting.id).state, JobState::CANCELLED);
    EXPECT_FALSE(jobs::get(context, waiting.id).started_at);
    context.jobs.cancel(running.id);
    const Job cancelled = wait_for(running.id, JobState::CANCELLED);
    EXPECT_EQ(cancelled.error, std::nullopt);
    EXPECT_TRUE(cancelled.finished_at);

    context.database.execute("UPDATE jobs SET state = 'INTERRUPTED' WHERE id = ?", running.id);
    EXPECT_EQ(context.jobs.cancel(running.id).state, JobState::CANCELLED);
    EXPECT_THROW(context.jobs.cancel("none"), AppError);
}

TEST_F(JobRunnerTest, HeavyJobsWaitForTheEndOfARecording)
{
    for (const auto job_class : {JobClass::HEAVY, JobClass::NETWORK})
        context.jobs.add(std::string(to_text(job_class)), job_class, [](AppContext&, const JobHandle&) {});
    context.recording_active = true;
    const Job heavy = context.jobs.enqueue({.kind = "HEAVY", .title = ""});
    wait_for(heavy.id, [](const Job& job) { return job.step == "En espera: hay una grabación en curso"; });
    wait_for(context.jobs.enqueue({.kind = "NETWORK", .title = ""}).id, JobState::SUCCEEDED);
    EXPECT_EQ(jobs::get(context, heavy.id).state, JobState::QUEUED);
    context.recording_active = false;
    EXPECT_EQ(wait_for(heavy.id, JobState::SUCCEEDED).step, std::nullopt);
}

TEST_F(JobRunnerTest, NoMoreThanFourNetworkJobsRunAtOnce)
{
    std::counting_semaphore<> places(0);
    std::atomic<int> running = 0;
    std::atomic<int> most = 0;
    context.jobs.add("test.fetch", JobClass::NETWORK, [&](AppContext&, const JobHandle&) {
        most = std::max<int>(most, ++running);
        places.acquire();
        --running;
    });
    std::vector<Job> queued;
    for (int job = 0; job < 6; ++job)
        queued.push_back(context.jobs.enqueue({.kind = "test.fetch", .title = ""}));
    while (running < 4)
        std::this_thread::yield();
    places.release(6);
    for (const Job& job : queued)
        wait_for(job.id, JobState::SUCCEEDED);
    EXPECT_EQ(most, 4);
}

TEST_F(JobRunnerTest, ListGivesTheNewestFirst)
{
    const auto add = [&](const char* id, const char* state, const char* created_at) {
        context.database.execute(
            "INSERT INTO jobs (id, kind, class, title, state, created_at) VALUES (?, 'k', "
            "'LIGHT', '', ?, ?)",
            id, state, created_at);
    };
    add("a", "RUNNING", "2026-01-01T00:00:00Z");
    add("b", "INTERRUPTED", "2026-01-02T00:00:00Z");
    add("c", "QUEUED", "2026-01-01T00:00:00Z");
    const auto ids = [&](const JobsListArgs& args) {
        std::string text;
        for (const Job& job : jobs::list(context, args))
            text += job.id;
        return text;
    };
    EXPECT_EQ(ids({}), "bca");
    EXPECT_EQ(ids({.only_active = true}), "ca");
    EXPECT_EQ(ids({.limit = -3}), "b");
}

TEST(JobsOfTheLastRun, AreMarkedInterrupted)
{
    const TemporaryFolder folder;
    std::string id;
    {
        AppContext context({.data_dir = folder.path()});
        std::latch started(1);
        context.jobs.add("test.long", JobClass::LIGHT, [&](AppContext&, const JobHandle& job) {
            started.count_down();
            sleep_until(NEVER, job.token);
        });
        id = context.jobs.enqueue({.kind = "test.long", .title = ""}).id;
        started.wait();
    }
    AppContext context({.data_dir = folder.path()});
    const Job job = jobs::get(context, id);
    EXPECT_EQ(job.state, JobState::INTERRUPTED);
    EXPECT_EQ(job.step, "Interrumpido al cerrarse la aplicación");
}

}
