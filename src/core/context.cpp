#include "core/context.h"

#include "core/error.h"
#include "core/jobs/jobs.h"
#include "core/platform.h"
#include "core/settings.h"
#include "core/store/migrations.h"
#include "core/text.h"
#include "core/unfinished_folder.h"
#include "core/whereabouts.h"

#include <fcntl.h>
#include <malloc.h>
#include <spdlog/spdlog.h>
#include <sys/file.h>

namespace vellamor
{

namespace
{

// A second program on the same folder would take the first one's running jobs and recordings for leftovers.
// The system lets go of the lock when the program ends, however it ends.
FileHandle lock_folder(const std::filesystem::path& folder)
{
    FileHandle file(folder / "vellamor.lock", O_RDWR | O_CREAT);
    if (flock(file.get(), LOCK_EX | LOCK_NB) == 0)
        return file;
    if (errno == EWOULDBLOCK)
        throw AppError::conflict("Vellamor ya está abierto con esta carpeta de datos.");
    throw last_system_error("flock");
}

// Who writes a long text saves it every few seconds, and a list of thousands is read anew after every change.
// Given back to the system, the memory for that would have to be fetched again each time, which takes longer
// than the work itself. So would the memory that each thread has for itself, since one answer after the other
// is made by another thread: two stocks serve all of them. That holds only if it is said before there are
// any.
[[maybe_unused]] const bool KEEPS_FREED_MEMORY = [] {
    return mallopt(M_ARENA_MAX, 2) && mallopt(M_MMAP_THRESHOLD, 32 << 20) &&
           mallopt(M_TRIM_THRESHOLD, 64 << 20) && mallopt(M_TOP_PAD, 64 << 20);
}();

const std::string AUTHORIZED_FOLDERS(AUTHORIZED_ROOTS);

std::vector<std::string> stored_folders(Queries& database)
{
    return settings::get_or_default<std::vector<std::string>>(database, AUTHORIZED_FOLDERS, {});
}

// Also one on a disk that comes later.
void authorize_again(AuthorizedFolders& folders, const std::string& folder)
{
    try {
        folders.add_authorized_root(folder);
    } catch (const std::exception&) {
        // It is no path, or can't be followed today. It stays in the setting.
    }
}

}

AppContext::AppContext(Options options)
    : dev_mode(options.dev_mode), paths(DataPaths::create(std::move(options.data_dir))), folders(paths.root),
      lock(lock_folder(paths.root)), database(paths.db_path), secrets(std::move(options.secrets)),
      egress(database, {.allow_loopback = options.allow_loopback})
{
    migrate(database);
    // Whatever is read before this would be read in the old place.
    follow_moved_library(*this);
    platform::try_at_start(*this, [&] {
        for (const std::string& folder : stored_folders(database))
            authorize_again(folders, folder);
    });
    platform::try_at_start(*this, [&] { egress.load_settings(); });
    jobs::mark_interrupted(database);
    platform::try_at_start(*this, [&] { remove_unfinished_folders(*this); });
}

AppContext::~AppContext()
{
    for (std::jthread& task : background)
        task.request_stop();
}

void AppContext::with_stored_data(std::function<void()> work)
{
    platform::try_at_start(*this, work);
    data_readers.push_back(std::move(work));
}

void AppContext::stored_data_replaced()
{
    for (const auto& work : data_readers)
        try {
            work();
        } catch (const std::exception& failure) {
            spdlog::error("no se han podido leer los datos restaurados: {}", to_app_error(failure).text());
        }
}

void AppContext::run_in_background(std::function<void(AppContext&, const std::stop_token&)> task)
{
    background.emplace_back([this, task = std::move(task)](const std::stop_token& stop) {
        try {
            task(*this, stop);
        } catch (const std::exception& failure) {
            spdlog::error("una tarea en segundo plano ha terminado con un error: {}", failure.what());
        }
    });
}

std::function<void()> AppContext::repeat(std::chrono::seconds first, std::chrono::seconds pause,
                                         std::function<void(AppContext&)> work)
{
    const auto is_called = std::make_shared<bool>(false);
    const Deadline start = clock.in(first);
    run_in_background([=, work = std::move(work)](AppContext& context, const std::stop_token& stop) {
        for (Deadline next = start; context.clock.wait_until(next, *is_called, stop);) {
            next = context.clock.in(pause);
            try {
                work(context);
            } catch (const std::exception& failure) {
                spdlog::warn("lo que se repite solo ha fallado esta vez: {}", failure.what());
            }
        }
    });
    return [this, is_called] { clock.call(*is_called); };
}

std::string AppContext::authorize_for_good(const std::filesystem::path& folder)
{
    const std::string name = text::valid_utf8(folders.add_authorized_root(folder).string());
    database.write([&](Transaction& transaction) {
        std::vector<std::string> stored = stored_folders(transaction);
        if (std::ranges::find(stored, name) != stored.end())
            return;
        stored.push_back(name);
        settings::set(transaction, AUTHORIZED_FOLDERS, stored);
    });
    return name;
}

}
