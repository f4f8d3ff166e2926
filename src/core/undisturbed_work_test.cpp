#include "core/undisturbed_work.h"

#include "core/context_fixture.h"

namespace vellamor
{

namespace
{

using UndisturbedWorkTest = ContextFixture;

constexpr JobKind<> WORK = {"test.work", JobClass::LIGHT};

const UndisturbedWork::Refusals REFUSALS = {.recording = AppError::conflict("graba"),
                                            .jobs = AppError::conflict("trabaja")};

}

TEST_F(UndisturbedWorkTest, KeepsJobsAndRecordingsAwayUntilItEnds)
{
    context.jobs.add(WORK, [&](AppContext& context, const JobHandle&) { EXPECT_FALSE(context.undisturbed); });
    std::string id;
    {
        const UndisturbedWork alone(context, REFUSALS);
        EXPECT_EQ(failure_of([&] { UndisturbedWork(context, REFUSALS); }).message, "trabaja");
        EXPECT_EQ(failure_of([&] { begin_recording(context); }).code, ErrorCode::CONFLICT);
        EXPECT_FALSE(context.recording_active);
        id = context.jobs.enqueue(WORK, {.title = "Trabajo"}).id;
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        EXPECT_EQ(jobs::get(context, id).state, JobState::QUEUED);
    }
    wait_for_job(id, JobState::SUCCEEDED);
    begin_recording(context);
    EXPECT_EQ(failure_of([&] { UndisturbedWork(context, REFUSALS); }).message, "graba");
    context.recording_active = false;
    const UndisturbedWork alone(context, REFUSALS);
}

}
