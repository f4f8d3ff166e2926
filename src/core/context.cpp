#include "core/context.h"

#include "core/error.h"
#include "core/jobs.h"
#include "core/migrations.h"
#include "core/settings.h"

#include <fcntl.h>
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

// A folder may be on a disk that isn't there today; it stays in the setting.
void authorize_again(AuthorizedFolders& folders, const std::string& folder)
{
    try {
        if (std::filesystem::exists(folder))
            folders.add_authorized_root(folder);
    } catch (const std::exception&) {
    }
}

}

AppContext::AppContext(Options options)
    : dev_mode(options.dev_mode), paths(DataPaths::create(std::move(options.data_dir))), folders(paths.root),
      lock(lock_folder(paths.root)), database(paths.db_path), secrets(std::move(options.secrets)),
      egress(database, {.allow_loopback = options.allow_loopback})
{
    migrate(database);
    jobs::mark_interrupted(database);
    for (const std::string& folder :
         settings::get_or_default<std::vector<std::string>>(database, "core.authorized_roots", {}))
        authorize_again(folders, folder);
    egress.load_settings();
}

}
