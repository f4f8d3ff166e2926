#pragma once

#include "core/context.h"
#include "core/jobs/jobs.h"
#include "core/json.h"
#include "core/records/events.h"
#include "core/router.h"
#include "core/temporary_folder.h"

#include <gtest/gtest.h>

namespace vellamor
{

// For tests that need a context: each has an empty data folder, and may send requests to a TestServer. The
// methods are those that the test registers.
class ContextFixture : public testing::Test
{
protected:
    // Calls a method as the page does. What it returns is read as the record that the test expects.
    template <class Result = Json>
    Result call(std::string_view method, std::string_view arguments = "{}")
    {
        return from_json<Result>(router.dispatch(context, method, parse_json(arguments)));
    }

    // Of a failure that is expected; none has an empty message.
    template <class Function>
    static AppError failure_of(Function&& function)
    {
        try {
            function();
        } catch (...) {
            return current_app_error();
        }
        return {};
    }

    // What the bus has told since the last call, as JSON.
    std::vector<std::string> announced()
    {
        std::vector<std::string> events;
        while (const auto received = subscription.next({}, std::chrono::milliseconds(0)))
            events.push_back(*received->event);
        return events;
    }

    static std::string changed(EntityKind entity, std::string_view id)
    {
        return to_event_json(EntityChanged{entity, std::string(id)});
    }

    // Empty when the event tells of something else.
    static Job told_job(const std::string& event)
    {
        const Json told = parse_json(event);
        return told.at("type") == "JOB_UPDATED" ? from_value<Job>(told.at("payload")) : Job();
    }

    // Follows the events, as the page does.
    Job wait_for_job(const std::string& id, const std::function<bool(const Job&)>& reached)
    {
        Job job = jobs::get(context, id);
        while (!reached(job)) {
            const auto received = subscription.next({}, std::chrono::seconds(60));
            if (!received)
                throw std::runtime_error("the job never got there");
            if (Job told = told_job(*received->event); told.id == id)
                job = std::move(told);
        }
        return job;
    }

    Job wait_for_job(const std::string& id, JobState state)
    {
        return wait_for_job(id, [&](const Job& job) { return job.state == state; });
    }

    const TemporaryFolder folder;
    AppContext context{
        {.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>(), .allow_loopback = true}};
    Router router;
    EventBus::Subscription subscription = context.events.subscribe();
};

}
