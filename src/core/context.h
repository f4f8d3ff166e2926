#pragma once

#include "core/clock.h"
#include "core/egress/egress.h"
#include "core/events.h"
#include "core/files.h"
#include "core/jobs/job_runner.h"
#include "core/paths.h"
#include "core/secrets.h"
#include "core/server/local_api.h"
#include "core/server/preview_frames.h"
#include "core/services.h"
#include "core/store/database.h"

#include <thread>

namespace vellamor
{

// What every operation receives: the services of the core, and through them those that components offer each
// other. Opened once, before anything else.
//
// A member may use those above it, since they outlive it: what runs threads stands below what its threads
// need. None touches the database while it is made; what has to be read at the start is read in the
// constructor's body, when the schema is there.
class AppContext
{
public:
    struct Options {
        std::filesystem::path data_dir;
        std::shared_ptr<SecretStore> secrets = std::make_shared<KeychainStore>();
        // Set by the development server only.
        bool dev_mode = false;
        // Lets requests go to this machine too. For the development server and tests.
        bool allow_loopback = false;
    };

    // Fails when another Vellamor has the data folder open.
    explicit AppContext(Options options);
    ~AppContext();

    // Remembers a folder that the user has chosen, for the next starts too. Returns it as it is known from
    // now on.
    std::string authorize_for_good(const std::filesystem::path& folder);

    // Does it now, and again whenever a copy has taken the place of what is stored: what a component reads or
    // puts right at its start. Only to be called while components register.
    void with_stored_data(std::function<void()> work);
    // What fails there is logged.
    void stored_data_replaced();

    // For what a component does by itself now and then. The end of the program asks it to stop and waits for
    // it. Only to be called while components register.
    void run_in_background(std::function<void(AppContext&, const std::stop_token&)> task);

    // The same for what is done again and again: first so long after the start, and then always after the
    // same pause. A failure is logged and ends nothing. What it returns has it done at once.
    //
    //     const auto look = context.repeat(30s, 10min, check_if_due);
    std::function<void()> repeat(std::chrono::seconds first, std::chrono::seconds pause,
                                 std::function<void(AppContext&)> work);

    // Asks everything to stop that listens to 'closing'. What needs longer for a proper end is a FinishWork.
    void announce_end() const { end.request_stop(); }

    // What only needs the database takes the context too.
    operator Database&() { return database; }

    const bool dev_mode;
    const DataPaths paths;
    AuthorizedFolders folders;

private:
    const FileHandle lock;
    const std::stop_source end;

public:
    // For what may take long, such as the copy of a film: it must not hold up the end of the program.
    const std::stop_token closing = end.get_token();
    Database database;
    Clock clock;
    EventBus events;
    const std::shared_ptr<SecretStore> secrets;
    EgressGate egress;
    PreviewFrames previews;
    Services services;
    LocalApi local{dev_mode};
    // Heavy jobs wait while it is set.
    std::atomic<bool> recording_active = false;
    // No job starts while it is set. It belongs to UndisturbedWork.
    std::atomic<bool> undisturbed = false;
    JobRunner jobs{*this};

private:
    std::vector<std::function<void()>> data_readers;
    std::vector<std::jthread> background;
};

}
