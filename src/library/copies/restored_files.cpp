#include "library/copies/restored_files.h"

#include "core/error.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/store/stored_paths.h"
#include "core/taken_name.h"
#include "core/text.h"
#include "domain/projects.h"
#include "library/archive/project_folders.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <set>

namespace vellamor::library
{

bool is_usable(const AppContext& context, const std::filesystem::path& folder)
{
    try {
        context.folders.authorize_path(folder);
        return std::filesystem::symlink_status(folder).type() == std::filesystem::file_type::directory;
    } catch (const std::exception&) {
        return false;
    }
}

// A folder that is there already. What is missing in it grows beside it, under a hidden name: half a film
// must never have the name of a whole one, for nothing would ever replace it.
class Returning::PresentFolder
{
public:
    PresentFolder(AppContext& context, const std::filesystem::path& path)
        : path(path), unfinished(context, path / (".restaurando-" + random_hex(4)))
    {
    }

    const std::filesystem::path path;
    const UnfinishedFolder unfinished;
};

Returning::Returning(AppContext& context, Database& library, const std::stop_token& stop)
    : context(context), library(library), stop(stop)
{
}

Returning::~Returning() = default;

void Returning::copy_file(const ReturningFile& file, const std::filesystem::path& place)
{
    const HashedCopy copy = copy_hashed(FileHandle(file.source, O_RDONLY | O_NOFOLLOW), place, stop);
    if (!file.sha256.empty() && copy.sha256 != file.sha256)
        throw AppError(ErrorCode::INTEGRITY, "Un archivo cambió durante la restauración y se ha descartado.")
            .with_detail(file.rel);
    ++result.copied;
}

void Returning::bring_back(const ReturningFile& file, const PresentFolder& folder,
                           const std::filesystem::path& rest)
{
    const std::filesystem::path place = folder.path / rest;
    const std::filesystem::path temporary = folder.unfinished.path / "archivo";
    std::error_code unreachable;
    const auto type = std::filesystem::symlink_status(place, unreachable).type();
    if (type == std::filesystem::file_type::not_found) {
        copy_file(file, temporary);
        std::filesystem::create_directories(place.parent_path());
        if (put_in_place_if_free(temporary, place))
            return;
        std::filesystem::remove(temporary);
        --result.copied;
    } else if (type == std::filesystem::file_type::regular) {
        const std::string wanted = file.sha256.empty()
                                       ? sha256_file(FileHandle(file.source, O_RDONLY | O_NOFOLLOW), stop)
                                       : file.sha256;
        if (sha256_file(FileHandle(place, O_RDONLY), stop) == wanted)
            return;
    }
    result.conflicts.push_back(text::valid_utf8(place.string()));
}

void Returning::restore_brand(const std::vector<ReturningFile>& files)
{
    const std::filesystem::path brand = context.paths.root / BRAND;
    if (!files.empty()) {
        const PresentFolder folder(context, context.paths.root);
        for (const ReturningFile& file : files)
            bring_back(file, folder, std::filesystem::path(BRAND) / file.rel);
    }
    // On another computer they were stored with the path of its data folder.
    const std::string inside = fmt::format("/{}/", BRAND);
    std::set<std::string> before;
    for (const std::string& path :
         library.query<std::string>("SELECT path FROM brand_fonts UNION SELECT path FROM brand_logos UNION "
                                    "SELECT path FROM assets WHERE project_id IS NULL"))
        if (const auto end = path.rfind(inside); end != path.npos)
            before.insert(path.substr(0, end + inside.size() - 1));
    for (const std::string& folder : before)
        moves.emplace_back(folder, brand.string());
}

std::filesystem::path Returning::new_folder(const std::string& id, const std::string& before)
{
    std::string name = std::filesystem::path(before).filename();
    if (name.empty())
        name = id;
    const auto wanted = context.paths.projects_dir / name;
    const auto is_taken = [&](const std::filesystem::path& folder) {
        return std::filesystem::exists(std::filesystem::symlink_status(folder)) ||
               library.query_first<std::string>("SELECT id FROM projects WHERE root_dir = ? AND id <> ?",
                                                folder.string(), id);
    };
    std::filesystem::path folder = wanted;
    for (int number = 2; is_taken(folder); ++number)
        folder = fmt::format("{}-{}", wanted.string(), number);
    fresh.push_back(std::make_unique<UnfinishedFolder>(context, folder));
    for (const std::string_view part : projects::FOLDERS)
        std::filesystem::create_directories(folder / part);
    projects::mark_folder(id, folder);
    return folder;
}

// A copy may name any folder that the user has once chosen for something else.
bool Returning::is_place_of(const std::string& project, const std::string& folder)
{
    return projects::project_of_folder(folder) == project ||
           (projects::is_own_folder(project, folder) &&
            context.database.query_first<int>("SELECT 1 FROM projects WHERE id = ? AND root_dir = ?", project,
                                              folder));
}

bool Returning::is_known_recording(const std::string& project, const std::string& folder)
{
    const auto at = [&](Database& database) {
        return database.query<std::string>(
            "SELECT id FROM recording_sessions WHERE project_id = ? AND data ->> 'root_dir' = ? ORDER BY id",
            project, folder);
    };
    return at(library) == at(context.database);
}

void Returning::restore_project(const std::string& id, const std::vector<ReturningFile>& files)
{
    const auto before = library.query_first<std::string>("SELECT root_dir FROM projects WHERE id = ?", id);
    if (!before)
        return;
    const bool stays = is_usable(context, *before) && is_place_of(id, *before);
    const std::filesystem::path root = stays ? std::filesystem::path(*before) : new_folder(id, *before);

    // Recordings that have a folder of their own get there what is missing. Those that have lost it come into
    // the project's.
    std::map<std::string, std::unique_ptr<PresentFolder>> elsewhere;
    for (const std::string& recording : recordings_elsewhere(library, id, *before)) {
        const std::string place = place_in_project(recording);
        if (is_usable(context, recording) && is_known_recording(id, recording))
            elsewhere[place] = std::make_unique<PresentFolder>(context, recording);
        else if (std::ranges::any_of(
                     files, [&](const ReturningFile& file) { return file.rel.starts_with(place + "/"); }))
            moves.emplace_back(recording, (root / place).string());
    }
    const auto present = stays ? std::make_unique<PresentFolder>(context, root) : nullptr;
    for (const ReturningFile& file : files) {
        const auto own = std::ranges::find_if(
            elsewhere, [&](const auto& place) { return file.rel.starts_with(place.first + "/"); });
        if (own != elsewhere.end())
            bring_back(file, *own->second, file.rel.substr(own->first.size() + 1));
        else if (present)
            bring_back(file, *present, file.rel);
        else
            copy_file(file, root / file.rel);
    }
    if (stays)
        return;
    // All at once, which takes a fraction of the time that it takes file by file.
    if (syncfs(FileHandle(root, O_RDONLY | O_DIRECTORY).get()) != 0)
        throw last_system_error("syncfs");
    moves.emplace_back(*before, root.string());
}

void Returning::store_places(Transaction& transaction)
{
    for (const auto& [before, now] : moves)
        store::move_paths(context, transaction, before, now);
}

void Returning::keep_folders(Transaction& transaction)
{
    for (const auto& folder : fresh)
        folder->keep(transaction);
}

}
