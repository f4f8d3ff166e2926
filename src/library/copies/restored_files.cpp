#include "library/copies/restored_files.h"

#include "core/error.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/store/stored_paths.h"
#include "core/taken_name.h"
#include "core/text.h"
#include "core/unfinished_folder.h"
#include "domain/projects.h"
#include "library/archive/project_folders.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <set>

namespace vellamor::library
{

namespace
{

// The folder of a copy whose files lie together on the disk too: "proyectos/Uno" or "marca".
std::string folder_of(std::string_view rel)
{
    const auto parts = text::split(rel, '/');
    return parts.size() > 2 && parts[0] == PROJECTS ? fmt::format("{}/{}", parts[0], parts[1])
                                                    : std::string(parts[0]);
}

// Whether files may be written there.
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
struct PresentFolder {
    PresentFolder(AppContext& context, const std::filesystem::path& path)
        : path(path), unfinished(context, path / (".restaurando-" + random_hex(4)))
    {
    }

    const std::filesystem::path path;
    const UnfinishedFolder unfinished;
};

class Restoring
{
public:
    Restoring(AppContext& context, const std::filesystem::path& copy, const BackupManifest& manifest,
              const std::stop_token& stop)
        : context(context), copy(copy), stop(stop)
    {
        for (const BackupFile& file : manifest.files)
            files[folder_of(file.rel)].push_back(&file);
    }

    RestoredFiles result;

    void restore_brand();
    void restore_project(const BackupProject& project);

private:
    std::filesystem::path free_folder(const BackupProject& project);
    std::vector<std::string> lost_recordings(const BackupProject& project, const std::string& root);
    void bring_back(const BackupFile& file, const PresentFolder& folder, const std::filesystem::path& rest);
    void copy_file(const BackupFile& file, const std::filesystem::path& place);

    AppContext& context;
    const std::filesystem::path copy;
    const std::stop_token stop;
    std::map<std::string, std::vector<const BackupFile*>> files;
};

void Restoring::copy_file(const BackupFile& file, const std::filesystem::path& place)
{
    if (copy_hashed(FileHandle(copy / file.rel, O_RDONLY | O_NOFOLLOW), place, stop).sha256 != file.sha256)
        throw AppError(ErrorCode::INTEGRITY, "Un archivo cambió durante la restauración y se ha descartado.")
            .with_detail(file.rel);
    ++result.copied;
}

void Restoring::bring_back(const BackupFile& file, const PresentFolder& folder,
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
    } else if (type == std::filesystem::file_type::regular &&
               sha256_file(FileHandle(place, O_RDONLY), stop) == file.sha256) {
        return;
    }
    result.conflicts.push_back(text::valid_utf8(place.string()));
}

void Restoring::restore_brand()
{
    const std::string brand(BRAND);
    if (!files.contains(brand))
        return;
    const PresentFolder folder(context, context.paths.root);
    for (const BackupFile* file : files[brand])
        bring_back(*file, folder, file->rel);
    // On another computer they were stored with the path of its data folder.
    std::set<std::string> before;
    for (const std::string& path : context.database.query<std::string>(
             "SELECT path FROM brand_fonts UNION SELECT path FROM brand_logos UNION "
             "SELECT path FROM assets WHERE project_id IS NULL"))
        if (const auto end = path.rfind("/" + brand + "/"); end != path.npos)
            before.insert(path.substr(0, end + 1) + brand);
    context.database.write([&](Transaction& transaction) {
        for (const std::string& folder : before)
            store::move_paths(context, transaction, folder, (context.paths.root / brand).string());
    });
}

std::filesystem::path Restoring::free_folder(const BackupProject& project)
{
    const auto wanted = context.paths.projects_dir / std::filesystem::path(*project.folder).filename();
    const auto is_taken = [&](const std::filesystem::path& folder) {
        return std::filesystem::exists(std::filesystem::symlink_status(folder)) ||
               context.database.query_first<std::string>(
                   "SELECT id FROM projects WHERE root_dir = ? AND id <> ?", folder.string(), project.id);
    };
    std::filesystem::path folder = wanted;
    for (int number = 2; is_taken(folder); ++number)
        folder = fmt::format("{}-{}", wanted.string(), number);
    return folder;
}

// Those that lay outside the project's folder and are gone from there.
std::vector<std::string> Restoring::lost_recordings(const BackupProject& project, const std::string& root)
{
    auto lost = recordings_elsewhere(context, project.id, root);
    std::erase_if(lost, [&](const std::string& recording) {
        const std::string begin = fmt::format("{}/{}/", *project.folder, place_in_project(recording));
        return is_usable(context, recording) ||
               std::ranges::none_of(files[*project.folder],
                                    [&](const BackupFile* file) { return file->rel.starts_with(begin); });
    });
    return lost;
}

void Restoring::restore_project(const BackupProject& project)
{
    if (!project.folder || !is_plain_path(*project.folder) ||
        folder_of(*project.folder + "/x") != *project.folder)
        return;
    const auto before =
        context.database.query_first<std::string>("SELECT root_dir FROM projects WHERE id = ?", project.id);
    if (!before)
        return;
    // Recordings that still have their own folder get there what is missing.
    std::map<std::string, std::unique_ptr<PresentFolder>> elsewhere;
    for (const std::string& recording : recordings_elsewhere(context, project.id, *before))
        if (is_usable(context, recording))
            elsewhere[place_in_project(recording)] = std::make_unique<PresentFolder>(context, recording);
    const auto lost = lost_recordings(project, *before);

    const bool stays = is_usable(context, *before);
    const std::filesystem::path root = stays ? std::filesystem::path(*before) : free_folder(project);
    const PresentFolder present(context, stays ? root : context.paths.projects_dir);
    const std::filesystem::path& fresh = present.unfinished.path;
    if (!stays)
        for (const std::string_view name : projects::FOLDERS)
            std::filesystem::create_directories(fresh / name);
    for (const BackupFile* file : files[*project.folder]) {
        const std::string rest = file->rel.substr(project.folder->size() + 1);
        const auto own = std::ranges::find_if(
            elsewhere, [&](const auto& place) { return rest.starts_with(place.first + "/"); });
        if (own != elsewhere.end())
            bring_back(*file, *own->second, rest.substr(own->first.size() + 1));
        else if (stays)
            bring_back(*file, present, rest);
        else
            copy_file(*file, fresh / rest);
    }
    if (!stays && syncfs(FileHandle(fresh, O_RDONLY | O_DIRECTORY).get()) != 0)
        throw last_system_error("syncfs");
    // Stored before the folder has its name: what is cut off in between can be done again.
    context.database.write([&](Transaction& transaction) {
        for (const std::string& recording : lost)
            store::move_paths(context, transaction, recording, (root / place_in_project(recording)).string());
        if (!stays)
            store::move_paths(context, transaction, *before, root.string());
    });
    if (!stays && !put_in_place_if_free(fresh, root))
        throw AppError::conflict("Ha aparecido otra carpeta donde se restauraba un proyecto.")
            .with_detail(root.string());
}

}

std::map<std::string, std::string> project_folders(Queries& database)
{
    std::map<std::string, std::string> folders;
    for (const Project& project : projects::list(database, true))
        folders.emplace(project.id, project.root_dir);
    return folders;
}

void keep_project_folders(AppContext& context, Transaction& transaction,
                          const std::map<std::string, std::string>& before)
{
    for (const auto& [id, restored] : project_folders(transaction)) {
        const auto known = before.find(id);
        if (known == before.end() || known->second == restored || is_usable(context, restored) ||
            !is_usable(context, known->second) || other_project_there(transaction, id, known->second, false))
            continue;
        store::move_paths(context, transaction, restored, known->second);
    }
}

RestoredFiles restore_files(AppContext& context, const std::filesystem::path& folder,
                            const BackupManifest& manifest, const std::stop_token& stop)
{
    Restoring restoring(context, folder, manifest, stop);
    restoring.restore_brand();
    for (const BackupProject& project : manifest.projects)
        restoring.restore_project(project);
    return std::move(restoring.result);
}

}
