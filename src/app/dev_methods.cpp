#include "app/dev_methods.h"

#include "domain/services/ai_gateway.h"

#include <fmt/format.h>

namespace vellamor::app
{

namespace
{

struct PauseArgs {
    std::string title;
    double seconds = 0;
    bool fails = false;
};
RECORD(PauseArgs, title, seconds, DEFAULTED(fails))

void pause(const JobHandle& job, const PauseArgs& args)
{
    constexpr int STEPS = 20;
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any never;
    for (int step = 0; step < STEPS; ++step) {
        job.progress(double(step) / STEPS, fmt::format("Paso {} de {}", step + 1, STEPS));
        never.wait_for(lock, job.token, std::chrono::duration<double>(args.seconds / STEPS),
                       [] { return false; });
        job.check_cancelled();
    }
    if (args.fails)
        throw AppError(ErrorCode::IO, "El trabajo de prueba ha fallado, como se le pidió.");
}

// A job that only takes its time, to try out what the page makes of jobs.
constexpr JobKind<PauseArgs> PAUSE = {"dev.pause", JobClass::LIGHT};

AiGateway& gateway(AppContext& context)
{
    if (const auto found = context.services.find<AiGateway>())
        return *found;
    throw AppError(ErrorCode::UNSUPPORTED, "Los servicios de IA no están disponibles.");
}

}

void add_dev_methods(Backend& backend)
{
    backend.context.jobs.add(
        PAUSE, [](AppContext&, const JobHandle& job, const PauseArgs& args) { pause(job, args); });
    backend.router.add("dev.pause", [](AppContext& context, const PauseArgs& args) {
        return context.jobs.enqueue(PAUSE, {.title = args.title}, args);
    });
    // What the views with an AI button do, without a view.
    backend.router.add("dev.ai_prepare", [](AppContext& context, const AiRequest& request) {
        return gateway(context).prepare(request);
    });
    backend.router.add("dev.ai_run", [](AppContext& context, const TokenArg& args) {
        return gateway(context).execute(args.token);
    });
}

}
