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

using JobRunnerTest = ContextFixture;

constexpr JobKind<Number, Number> DOUBLE = {"test.double", JobClass::LIGHT};
constexpr JobKind<> A = {"test.a", JobClass::LIGHT};
constexpr JobKind<> B = {"test.b", JobClass::LIGHT};
constexpr JobKind<> HEAVY = {"test.heavy", JobClass::HEAVY};
constexpr JobKind<> NETWORK = {"test.network", JobClass::NETWORK};

}

TEST_F(JobRunnerTest, JobRunsWithItsPayloadAndLeavesItsResult)
{
    std::latch seen(1);
    context.jobs.add(DOUBLE, [&](AppContext&, const JobHandle& job, const Number& number) {
        job.progress(0.25, "Contando");
        seen.wait();
        return Number{2 * number.value};
    });
    const Job queued = context.jobs.enqueue(DOUBLE, {.title = "Doblar", .project_id = "p"}, {21});
    EXPECT_EQ(wait_for_job(queued.id, [](const Job& job) { return job.progress == 0.25; }).step, "Contando");
    seen.count_down();
    const Job done = wait_for_job(queued.id, JobState::SUCCEEDED);
    EXPECT_EQ(to_json(done.result), R"({"value":42})");
    EXPECT_EQ(done.progress, 1);
    EXPECT_EQ(done.title, "Doblar");
    EXPECT_EQ(done.project_id, "p");
    EXPECT_EQ(done.class_, JobClass::LIGHT);
    EXPECT_TRUE(done.started_at && done.finished_at);

    EXPECT_THROW(context.jobs.enqueue(A, {}), AppError);
    EXPECT_EQ(jobs::list(context, {}).size(), 1);
}

TEST_F(JobRunnerTest, ProgressIsToldAFewTimesASecondAtMost)
{
    std::chrono::steady_clock::duration taken{};
    context.jobs.add(A, [&](AppContext&, const JobHandle& job) {
        const auto start = std::chrono::steady_clock::now();
        for (int report = 0; report < 500; ++report)
            job.progress(report / 500.0, "Contando");
        taken = std::chrono::steady_clock::now() - start;
    });
    const std::string id = context.jobs.enqueue(A, {}).id;
    while (jobs::get(context, id).state != JobState::SUCCEEDED)
        std::this_thread::sleep_for(1ms);

    // Events come in order: once another job is told, all of this one has been.
    context.jobs.add(B, [](AppContext&, const JobHandle&) {});
    context.jobs.enqueue(B, {});
    int told = 0;
    while (told_job(*subscription.next({}, 60s).value().event).id == id)
        ++told;
    // Queued, running, the first report and the end, and one more for every 200 ms.
    EXPECT_LE(told, 4 + taken / 200ms);
}

TEST_F(JobRunnerTest, FailureIsKeptWithTheJob)
{
    context.jobs.add(A, [](AppContext&, const JobHandle&) { throw AppError::conflict("No"); });
    context.jobs.add(B, [](AppContext&, const JobHandle&) { throw std::logic_error("oops"); });
    const Job refused = context.jobs.enqueue(A, {});
    EXPECT_EQ(wait_for_job(refused.id, JobState::FAILED).error->message, "No");
    const Job crashed = context.jobs.enqueue(B, {});
    EXPECT_EQ(wait_for_job(crashed.id, JobState::FAILED).error->detail,
              "el trabajo terminó de forma anómala: oops");

    for (const char* damaged : {"x", R"({"code":"FROM_A_LATER_VERSION","message":""})"}) {
        context.database.execute("UPDATE jobs SET error = ?, result = '{' WHERE id = ?", damaged, refused.id);
        EXPECT_EQ(jobs::get(context, refused.id).error, std::nullopt);
    }
}

TEST_F(JobRunnerTest, SubjectHasOneActiveJobOfAKind)
{
    std::latch finish(1);
    for (const auto& kind : {A, B})
        context.jobs.add(kind, [&](AppContext&, const JobHandle&) { finish.wait(); });

    std::mutex mutex;
    std::set<std::string> ids;
    {
        std::vector<std::jthread> clicks;
        for (int click = 0; click < 20; ++click)
            clicks.emplace_back([&] {
                const Job job = context.jobs.enqueue(A, {.title = "", .subject = "s"});
                const std::lock_guard lock(mutex);
                ids.insert(job.id);
            });
    }
    EXPECT_EQ(ids.size(), 1);
    const auto other = context.jobs.enqueue(B, {.title = "", .subject = "s"});
    EXPECT_NE(other.id, *ids.begin());
    finish.count_down();
    wait_for_job(*ids.begin(), JobState::SUCCEEDED);
    const Job next = context.jobs.enqueue(A, {.title = "", .subject = "s"});
    EXPECT_NE(next.id, *ids.begin());
    // Both use what this test holds.
    wait_for_job(other.id, JobState::SUCCEEDED);
    wait_for_job(next.id, JobState::SUCCEEDED);
}

TEST_F(JobRunnerTest, RetriesAtTheSameMomentRunTheJobOnce)
{
    std::atomic<int> runs = 0;
    std::atomic<bool> fails = true;
    std::latch finish(1);
    context.jobs.add(A, [&](AppContext&, const JobHandle&) {
        ++runs;
        if (fails)
            throw AppError::conflict("No");
        finish.wait();
    });
    const NewJob request = {.title = "", .subject = "s"};
    const Job job = context.jobs.enqueue(A, request);
    wait_for_job(job.id, JobState::FAILED);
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
    EXPECT_EQ(wait_for_job(job.id, JobState::SUCCEEDED).attempt, 2);
    EXPECT_EQ(runs, 2);

    // Nor beside another job that does the same.
    const Job first = context.jobs.enqueue(A, request);
    wait_for_job(first.id, JobState::SUCCEEDED);
    context.database.execute("UPDATE jobs SET state = 'FAILED' WHERE id = ?", first.id);
    context.database.execute("UPDATE jobs SET state = 'RUNNING' WHERE id = ?", job.id);
    EXPECT_THROW(context.jobs.retry(first.id), AppError);
    EXPECT_EQ(jobs::get(context, first.id).attempt, 1);
}

TEST_F(JobRunnerTest, CancellationReachesAJobInEveryState)
{
    context.jobs.add(HEAVY, [](AppContext&, const JobHandle& job) {
        job.progress(0, "En marcha");
        run_tool({.program = "/bin/sleep", .arguments = {"100"}}, {.stop = job.token});
    });
    const Job running = context.jobs.enqueue(HEAVY, {});
    wait_for_job(running.id, [](const Job& job) { return job.step == "En marcha"; });
    // The heavy jobs' places may be two.
    const Job second = context.jobs.enqueue(HEAVY, {});
    const Job waiting = context.jobs.enqueue(HEAVY, {});

    EXPECT_EQ(context.jobs.cancel(waiting.id).state, JobState::CANCELLED);
    EXPECT_FALSE(jobs::get(context, waiting.id).started_at);
    context.jobs.cancel(running.id);
    const Job cancelled = wait_for_job(running.id, JobState::CANCELLED);
    EXPECT_EQ(cancelled.error, std::nullopt);
    EXPECT_TRUE(cancelled.finished_at);

    context.database.execute("UPDATE jobs SET state = 'INTERRUPTED' WHERE id = ?", running.id);
    EXPECT_EQ(context.jobs.cancel(running.id).state, JobState::CANCELLED);
    EXPECT_THROW(context.jobs.cancel("none"), AppError);
}

TEST_F(JobRunnerTest, AnEndIsToldAtOnceAndStoredAsSoonAsItCan)
{
    context.jobs.add(A, [](AppContext&, const JobHandle&) { throw AppError::conflict("No"); });
    // As on a full disk.
    context.database.execute("CREATE TRIGGER full BEFORE UPDATE OF finished_at ON jobs WHEN new.finished_at "
                             "IS NOT NULL BEGIN SELECT raise(ABORT, 'full'); END");
    const std::string id = context.jobs.enqueue(A, {}).id;
    EXPECT_EQ(wait_for_job(id, JobState::FAILED).error->message, "No");
    EXPECT_EQ(context.jobs.list({})[0].state, JobState::FAILED);
    EXPECT_TRUE(context.jobs.list({.only_active = true}).empty());
    EXPECT_EQ(jobs::get(context, id).state, JobState::RUNNING);
    context.database.execute("DROP TRIGGER full");
    EXPECT_EQ(context.jobs.retry(id).attempt, 2);
    while (jobs::get(context, id).state != JobState::FAILED)
        std::this_thread::sleep_for(1ms);
}

TEST_F(JobRunnerTest, HeavyJobsWaitForTheEndOfARecording)
{
    for (const auto& kind : {HEAVY, NETWORK})
        context.jobs.add(kind, [](AppContext&, const JobHandle&) {});
    context.recording_active = true;
    const Job heavy = context.jobs.enqueue(HEAVY, {});
    wait_for_job(heavy.id,
                 [](const Job& job) { return job.step == "En espera: hay una grabación en curso"; });
    wait_for_job(context.jobs.enqueue(NETWORK, {}).id, JobState::SUCCEEDED);
    EXPECT_EQ(jobs::get(context, heavy.id).state, JobState::QUEUED);
    context.recording_active = false;
    EXPECT_EQ(wait_for_job(heavy.id, JobState::SUCCEEDED).step, std::nullopt);
}

TEST_F(JobRunnerTest, NoMoreThanFourNetworkJobsRunAtOnce)
{
    std::counting_semaphore<> places(0);
    std::atomic<int> running = 0;
    std::atomic<int> most = 0;
    context.jobs.add(NETWORK, [&](AppContext&, const JobHandle&) {
        most = std::max<int>(most, ++running);
        places.acquire();
        --running;
    });
    std::vector<Job> queued;
    for (int job = 0; job < 6; ++job)
        queued.push_back(context.jobs.enqueue(NETWORK, {}));
    while (running < 4)
        std::this_thread::yield();
    places.release(6);
    for (const Job& job : queued)
        wait_for_job(job.id, JobState::SUCCEEDED);
    EXPECT_EQ(most, 4);
}

TEST_F(JobRunnerTest, AsManyAsWantCanWaitForOthers)
{
    constexpr JobKind<Number, Number> PIPELINE = {"test.pipeline", JobClass::LIGHT, true};
    context.jobs.add(DOUBLE, [](AppContext&, const JobHandle&, const Number& number) {
        if (number.value == 5)
            throw AppError::conflict("Cinco no");
        return Number{2 * number.value};
    });
    context.jobs.add(PIPELINE, [](AppContext& context, const JobHandle& job, const Number& number) {
        return context.jobs.run(job, DOUBLE, {}, number);
    });
    std::vector<Job> pipelines;
    for (int value = 0; value < 6; ++value)
        pipelines.push_back(context.jobs.enqueue(PIPELINE, {}, {value}));
    EXPECT_EQ(wait_for_job(pipelines[5].id, JobState::FAILED).error->message, "Cinco no");
    EXPECT_EQ(to_json(wait_for_job(pipelines[4].id, JobState::SUCCEEDED).result), R"({"value":8})");
}

TEST_F(JobRunnerTest, WhatAJobWaitsForIsCancelledWithIt)
{
    constexpr JobKind<> PIPELINE = {"test.pipeline", JobClass::LIGHT, true};
    context.jobs.add(A, [](AppContext&, const JobHandle& job) { sleep_until(NEVER, job.token); });
    context.jobs.add(PIPELINE,
                     [](AppContext& context, const JobHandle& job) { context.jobs.run(job, A, {}); });
    const std::string pipeline = context.jobs.enqueue(PIPELINE, {}).id;
    const auto step = [&] {
        return context.database.query_first<std::string>(
            "SELECT id FROM jobs WHERE kind = 'test.a' AND state = "
            "'RUNNING'");
    };
    while (!step())
        std::this_thread::sleep_for(1ms);
    const std::string waited_for = *step();
    context.jobs.cancel(pipeline);
    wait_for_job(pipeline, JobState::CANCELLED);
    while (jobs::get(context, waited_for).state != JobState::CANCELLED)
        std::this_thread::sleep_for(1ms);
}

TEST_F(JobRunnerTest, TheLastReportIsTold)
{
    std::latch finish(1);
    context.jobs.add(A, [&](AppContext&, const JobHandle& job) {
        job.progress(0.1, "Leyendo");
        job.progress(0.2);
        job.progress(0.3);
        finish.wait();
        job.progress(0.4, "Escribiendo");
        job.progress(0.5);
        throw AppError::conflict("No");
    });
    const std::string id = context.jobs.enqueue(A, {}).id;
    EXPECT_EQ(wait_for_job(id, [](const Job& job) { return job.progress == 0.3; }).step, "Leyendo");
    finish.count_down();
    const Job failed = wait_for_job(id, JobState::FAILED);
    EXPECT_EQ(failed.progress, 0.5);
    EXPECT_EQ(failed.step, "Escribiendo");
}

TEST_F(JobRunnerTest, CancelledAndTriedAgainAtOnceItNeverRunsTwice)
{
    // A run that was cancelled may end after this test.
    static std::atomic<int> running = 0;
    static std::atomic<int> most = 0;
    context.jobs.add(A, [](AppContext&, const JobHandle& job) {
        most = std::max<int>(most, ++running);
        std::this_thread::sleep_for(1ms);
        --running;
        job.check_cancelled();
        throw AppError::conflict("No");
    });
    const std::string id = context.jobs.enqueue(A, {}).id;
    {
        std::vector<std::jthread> clicks;
        for (int click = 0; click < 8; ++click)
            clicks.emplace_back([&, click] {
                for (int time = 0; time < 40; ++time)
                    failure_of([&] { click % 2 ? context.jobs.cancel(id) : context.jobs.retry(id); });
            });
    }
    wait_for_job(
        id, [](const Job& job) { return job.state == JobState::FAILED || job.state == JobState::CANCELLED; });
    EXPECT_LE(most, 1);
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
        context.jobs.add(A, [&](AppContext&, const JobHandle& job) {
            started.count_down();
            sleep_until(NEVER, job.token);
        });
        id = context.jobs.enqueue(A, {}).id;
        started.wait();
    }
    AppContext context({.data_dir = folder.path()});
    const Job job = jobs::get(context, id);
    EXPECT_EQ(job.state, JobState::INTERRUPTED);
    EXPECT_EQ(job.step, "Interrumpido al cerrarse la aplicación");
}

}
