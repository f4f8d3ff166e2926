/*
 * Finds out at the start whether the data folder lies elsewhere than the library last noted, and
 * if so rewrites the paths stored in the database. The old place comes from the WHEREABOUTS
 * setting or, where that is absent, is worked out from the path of the first project. The
 * rewriting and the note of the new place share one transaction, so that a failed attempt is made
 * again at the next start.
 */
#include "core/whereabouts.h"

#include "core/context.h"
#include "core/settings.h"
#include "core/store/stored_paths.h"
#include "core/text.h"
#include "core/unfinished_folder.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

namespace vellamor
{

namespace
{

// Left by a migration in libraries that didn't know yet where they lie: the folder of the first project,
// which the program made in the data folder.
const std::string FIRST_PROJECT = "core.first_project_folder";

const std::string BEFORE = "core.data_folder_before";

bool is_there(const std::filesystem::path& path)
{
    // With an error code, a path that can't be examined counts as absent instead of throwing.
    std::error_code unreachable;
    return std::filesystem::exists(path, unreachable);
}

// Nothing when the library hasn't moved, or when the user had only put that project elsewhere.
std::optional<std::string> first_whereabouts(AppContext& context)
{
    const auto project = settings::get<std::string>(context.database, FIRST_PROJECT);
    if (!project)
        return std::nullopt;
    const std::filesystem::path there = *project;
    // Two levels up: with a projects folder called projects, /old/projects/first gives /old.
    const std::filesystem::path folder = there.parent_path().parent_path();
    if (there.parent_path() != folder / context.paths.projects_dir.filename())
        return std::nullopt;
    // Also true for a library that still lies where it did. The folder returned is then the
    // present one, and follow_moved_library() rewrites nothing because it equals now.
    const bool is_copied = is_there(folder / context.paths.db_path.filename());
    const bool is_moved = !is_there(there) && is_there(context.paths.projects_dir / there.filename());
    return is_copied || is_moved ? std::optional(folder.string()) : std::nullopt;
}

std::optional<std::string> stored_whereabouts(AppContext& context)
{
    try {
        // A damaged value counts as none, and follow_moved_library() writes a good one over it.
        return settings::get<std::string>(context.database, std::string(WHEREABOUTS));
    } catch (const JsonError&) {
        return std::nullopt;
    }
}

std::string without_end(std::string path)
{
    // Both sides of the comparison have to be spelled alike: /data/ becomes /data, while / stays
    // as it is.
    while (path.size() > 1 && path.ends_with('/'))
        path.pop_back();
    return path;
}

void move_list(Transaction& transaction, std::string_view setting, const std::string& from,
               const std::string& to)
{
    const std::string key(setting);
    try {
        auto folders = settings::get_or_default(transaction, key, std::vector<std::string>());
        // With /old moved to /new, /old/pictures becomes /new/pictures. Folders outside the old
        // place stay as they are.
        for (std::string& folder : folders)
            if (is_within(folder, from))
                folder = to + folder.substr(from.size());
        settings::set(transaction, key, folders);
    } catch (const JsonError& damage) {
        // Whoever uses the list reports it.
        spdlog::warn("{}: {}", key, damage.what());
    }
}

// Somebody may have a task done once more.
void move_tasks(Transaction& transaction, const std::string& from, const std::string& to)
{
    // Keeps the opening quote and drops the closing one: /old gives "/old/ as it stands in JSON.
    // So "/old/a.png" is found, but neither "/old2/a.png" nor "/mnt/old/a.png".
    const auto beginning = [](const std::string& folder) {
        const std::string quoted = to_json(folder + "/");
        return quoted.substr(0, quoted.size() - 1);
    };
    for (const char* column : {"payload", "result"})
        transaction.execute(
            fmt::format("UPDATE jobs SET {0} = replace({0}, ?1, ?2) WHERE instr({0}, ?1)", column),
            beginning(from), beginning(to));
}

}

void follow_moved_library(AppContext& context)
{
    const std::string now = without_end(text::valid_utf8(context.paths.root.string()));
    const auto stored = stored_whereabouts(context);
    // An absent setting equals no path, so a library without one goes on and gets it below.
    if (stored == now)
        return;
    const auto before = stored ? stored : first_whereabouts(context);
    context.database.write([&](Transaction& transaction) {
        if (before && *before != now) {
            spdlog::info("la biblioteca estaba en {} y está ahora en {}", *before, now);
            store::move_paths(context, transaction, *before, now);
            move_tasks(transaction, *before, now);
            settings::set(transaction, BEFORE, *before);
            for (const std::string_view list : {AUTHORIZED_ROOTS, UNFINISHED_FOLDERS})
                move_list(transaction, list, *before, now);
        }
        // Written without a move too. From then on the first project is no longer needed as a
        // hint.
        settings::set(transaction, std::string(WHEREABOUTS), now);
        settings::remove(transaction, FIRST_PROJECT);
    });
}

std::optional<std::string> whereabouts_before(Queries& database)
{
    return settings::get<std::string>(database, BEFORE);
}

}
