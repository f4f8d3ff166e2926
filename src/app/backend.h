#pragma once

#include "core/context.h"
#include "core/router.h"

namespace vellamor::app
{

// VELLAMOR_DATA_DIR, or the program's own folder among the user's data.
std::filesystem::path data_folder();

// Why the program doesn't start, with advice for which it needn't.
AppError failure_at_start(AppError cause, const std::filesystem::path& data_folder);

// Everything behind the page: the opened context and the methods of every component.
struct Backend {
    explicit Backend(AppContext::Options options);

    // Before the program closes: gives what must not be cut off some seconds to end by itself.
    void finish_work() const;

    AppContext context;
    Router router;
};

// A method that still waits for something must not keep a closed program alive. Nothing is lost: what is
// stored is whole at every moment. The exit code 1 tells that something had to be cut off.
void end_soon();

}
