#pragma once

#include "core/error.h"

namespace vellamor
{

class AppContext;

// For work that deletes or replaces what others may be using. It can't begin while something records or a job
// is queued or running; until it goes, no job starts and no recording begins.
//
//     const UndisturbedWork alone(context, {.recording = AppError::conflict("…"), .jobs =
//     AppError::conflict("…")});
class UndisturbedWork
{
public:
    // What is thrown when it can't begin.
    struct Refusals {
        AppError recording;
        AppError jobs;
    };

    UndisturbedWork(AppContext& context, const Refusals& refusals);
    ~UndisturbedWork();
    UndisturbedWork(const UndisturbedWork&) = delete;
    UndisturbedWork& operator=(const UndisturbedWork&) = delete;

private:
    AppContext& context;
};

// Takes the recording's part: says that one runs from now on, unless it would disturb.
void begin_recording(AppContext& context);

}
