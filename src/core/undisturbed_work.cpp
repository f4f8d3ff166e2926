#include "core/undisturbed_work.h"

#include "core/context.h"

namespace vellamor
{

// Each side says first what it is about to do and looks at the other then: they never both go on.
UndisturbedWork::UndisturbedWork(AppContext& context, const Refusals& refusals) : context(context)
{
    if (context.undisturbed.exchange(true))
        throw refusals.jobs;
    try {
        if (context.recording_active)
            throw refusals.recording;
        if (context.database.query_first<std::string>(
                "SELECT id FROM jobs WHERE state IN ('QUEUED', 'RUNNING') LIMIT 1"))
            throw refusals.jobs;
    } catch (...) {
        context.undisturbed = false;
        throw;
    }
}

UndisturbedWork::~UndisturbedWork()
{
    context.undisturbed = false;
}

void begin_recording(AppContext& context)
{
    context.recording_active = true;
    if (context.undisturbed) {
        context.recording_active = false;
        throw AppError::conflict("Vellamor está borrando o sustituyendo archivos.")
            .with_recovery("Empieza a grabar cuando termine.");
    }
}

}
