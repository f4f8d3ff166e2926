/*
 * Makes a copy of the library: the database, a manifest and, if wanted, the media of projects and
 * brand. NewCopy builds it in a hidden folder beside its final place and moves it there once the
 * manifest is written. Making does the work in steps that share one manifest, one list of planned
 * files and one set of taken names, so their order matters: database, plans, files, what is
 * incomplete, manifest. With media, a separate Making first plans the same files and holds them
 * against the disk. make_copy wraps this with the audit record and the event.
 */
#include "library/copies/making.h"

#include "core/audit.h"
#include "core/error.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/store/store.h"
#include "core/taken_name.h"
#include "core/text.h"
#include "core/time.h"
#include "core/version.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"
#include "domain/records/sessions.h"
#include "domain/sessions/session_folder.h"
#include "library/archive/project_folders.h"

#include <fcntl.h>
#include <fmt/chrono.h>
#include <sys/statfs.h>
#include <unistd.h>

#include <algorithm>
#include <set>

namespace vellamor::library
{

namespace
{

struct PlannedFile {
    std::filesystem::path source;
    // Its folder in the copy, and its place below that.
    std::string folder;
    std::string name;
    // As found while planning. The manifest takes the size that was really copied, which may
    // differ if the file changed since.
    std::int64_t size = 0;
    // What was to be copied with it.
    std::filesystem::path whole;
};

// Good for one run: planning adds to the manifest, the files and the names, so planning twice on
// one object would enter everything twice. As require_room plans by itself, it needs an object of
// its own.
class Making
{
public:
    Making(AppContext& context, bool include_media, const std::filesystem::path& folder, const JobHandle& job)
        : context(context), folder(folder), job(job)
    {
        manifest.app_version = APP_VERSION;
        manifest.include_media = include_media;
        // A path may hold any bytes, but the manifest is JSON and needs valid text.
        manifest.projects_dir = text::valid_utf8(context.paths.projects_dir.string());
    }

    BackupManifest manifest;

    // Before anything is copied.
    void require_room();
    void copy_database();
    void plan_projects();
    void plan_brand();
    void copy_files();
    void note_incomplete();
    void write_manifest();

private:
    void plan(const std::filesystem::path& source, const std::string& top, const std::string& below = "");
    void note_missing(const PlacedProject& project);
    std::string folder_for(const PlacedProject& project);
    std::string place_for(const PlannedFile& file);

    AppContext& context;
    const std::filesystem::path folder;
    const JobHandle& job;
    std::vector<PlannedFile> files;
    // Only the measure for progress.
    std::int64_t planned_bytes = 0;
    // In lower case, what is taken so far: bare names for project folders, whole paths within the
    // copy for files.
    std::set<std::string> names;
};

void Making::copy_database()
{
    job.progress(0.02, "Copiando la biblioteca");
    // VACUUM INTO writes a consistent snapshot even while others write to the library, and refuses
    // a target that already has content. What is recorded after it, this copy's own audit entry
    // included, isn't in the copy.
    const auto file = folder / DATABASE;
    // On a connection of its own: it may take long, and the others are for those who wait for an answer.
    OwnConnection(context.database).execute("VACUUM INTO ?", file.string());
    const FileHandle copy(file, O_RDONLY);
    manifest.database = {.rel = std::string(DATABASE),
                         .size = static_cast<std::int64_t>(copy.size().value_or(0)),
                         .sha256 = sha256_file(copy, job.token)};
    // Sets the sum rather than adding to it, so this step has to come before copy_files, which
    // adds each file.
    manifest.total_bytes = manifest.database.size;
    manifest.migrations = applied_migrations(context.database);
}

// Projects that were linked from several places may end in the same name, which some disks compare without
// case.
std::string Making::folder_for(const PlacedProject& project)
{
    std::string name = name_on_any_disk(plain_path(std::filesystem::path(project.root_dir).filename()));
    if (name.empty())
        name = project.id;
    // The insertion is both the test and the reservation. With "/a/Boda" and "/b/boda", the first
    // keeps "Boda"; the second finds "boda" taken and becomes "boda-2".
    std::string free = name;
    for (int number = 2; !names.insert(text::lower(free)).second; ++number)
        free = fmt::format("{}-{}", name, number);
    return fmt::format("{}/{}", PROJECTS, free);
}

// Those in the trash too: only what lies there can be deleted for good, and a copy is what is left of it
// then.
void Making::plan_projects()
{
    for (const PlacedProject& project : placed_projects(context)) {
        // Every placed project is entered, even without media. Its folder stays unset unless there
        // is something on disk to plan, and fetching takes only entries that have one.
        BackupProject& entry = manifest.projects.emplace_back(
            BackupProject{.id = project.id, .name = project.name, .original_root = project.root_dir});
        if (!manifest.include_media)
            continue;
        note_missing(project);
        const auto recordings = recordings_elsewhere(context, project.id, project.root_dir);
        if (!projects::is_own_folder(project.id, project.root_dir) &&
            std::ranges::none_of(recordings, is_folder))
            continue;
        entry.folder = folder_for(project);
        if (projects::is_own_folder(project.id, project.root_dir))
            plan(project.root_dir, *entry.folder);
        // Recordings kept outside the project's folder are gathered into its folder in the copy,
        // each under its place in the project. This also serves a project whose own folder is gone
        // but some of whose recordings are still there.
        for (const std::string& recording : recordings)
            if (is_folder(recording))
                plan(recording, *entry.folder, place_in_project(recording) + "/");
    }
}

// A project whose folder isn't there, and recordings of which nothing is.
void Making::note_missing(const PlacedProject& project)
{
    // Recordings lost along with the project's folder are gathered in one entry. If "/p" is gone
    // with "/p/a" and "/p/b", and "/q/c" is gone too, the result is two entries: "/q/c" by itself,
    // and "/p" with two titles. The entry for the folder is added even if no recording belongs in
    // it.
    MissingMedia root{.project = project.name, .path = project.root_dir, .recordings = {}};
    for (const PlacedRecording& recording : recordings_of(context, project.id)) {
        if (is_folder(recording.root_dir))
            continue;
        if (!projects::is_own_folder(project.id, project.root_dir) &&
            is_within(recording.root_dir, project.root_dir))
            root.recordings.push_back(recording.title);
        else
            manifest.missing.push_back({project.name, recording.root_dir, {recording.title}});
    }
    if (!projects::is_own_folder(project.id, project.root_dir))
        manifest.missing.push_back(std::move(root));
}

void Making::plan_brand()
{
    if (const auto brand = context.paths.root / BRAND; manifest.include_media && is_folder(brand))
        plan(brand, std::string(BRAND));
}

// A copy that lacks something is none. Only what is hidden is left out, since that is work under way, earlier
// copies that lie there, and what somebody deletes meanwhile.
void Making::plan(const std::filesystem::path& source, const std::string& top, const std::string& below)
{
    // Folders still to be read; a stack instead of recursion.
    std::vector<std::filesystem::path> folders = {source};
    const std::size_t first = files.size();
    while (!folders.empty()) {
        job.check_cancelled();
        const std::filesystem::path current = std::move(folders.back());
        folders.pop_back();
        std::error_code failure;
        std::filesystem::directory_iterator entry(current, failure);
        for (; !failure && entry != std::filesystem::directory_iterator(); entry.increment(failure)) {
            std::error_code gone;
            // Doesn't follow links, so a link counts as neither folder nor regular file and is
            // passed over. That also keeps a link to a parent folder from making the walk endless.
            const auto type = entry->symlink_status(gone).type();
            if (entry->path().filename().string().starts_with('.'))
                continue;
            if (type == std::filesystem::file_type::directory && copy_around(entry->path()) != entry->path())
                folders.push_back(entry->path());
            if (type != std::filesystem::file_type::regular)
                continue;
            const auto size = static_cast<std::int64_t>(entry->file_size(gone));
            if (gone)
                continue;
            planned_bytes += size;
            files.push_back({.source = entry->path(),
                             .folder = top,
                             .name = below + plain_path(entry->path().lexically_relative(source)),
                             .size = size,
                             .whole = source});
        }
        // A folder that vanished before it was read is let go like a deleted file. Any other
        // failure ends the job, or the copy would silently lack what lies there.
        if (failure && failure != std::errc::no_such_file_or_directory)
            throw std::filesystem::filesystem_error("no se puede leer la carpeta", current, failure);
    }
    // Folders are read in no fixed order, while place_for numbers names in the order of this list.
    // Sorting makes the numbers repeatable. Only what this call added is sorted, so earlier plans
    // keep their place.
    std::ranges::sort(files.begin() + static_cast<std::ptrdiff_t>(first), files.end(), {},
                      &PlannedFile::source);
}

// Many memory sticks take fewer names than other disks, and don't tell "Foto.JPG" from "foto.jpg".
std::string Making::place_for(const PlannedFile& file)
{
    std::vector<std::string> parts;
    for (const std::string_view part : text::split(file.name, '/'))
        parts.push_back(name_on_any_disk(part));
    const std::filesystem::path path = fmt::format("{}/{}", file.folder, fmt::join(parts, "/"));
    // The number goes before the extension: after "x/Foto.JPG", "x/foto.jpg" becomes
    // "x/foto-2.jpg". The comparison covers the whole path, so equal names in different folders
    // don't disturb each other.
    std::string free = path.string();
    for (int number = 2; !names.insert(text::lower(free)).second; ++number)
        free = (path.parent_path() /
                fmt::format("{}-{}{}", path.stem().string(), number, path.extension().string()))
                   .string();
    return free;
}

void Making::require_room()
{
    constexpr decltype(statfs::f_type) FAT = 0x4D44;
    constexpr std::int64_t LARGEST_IN_FAT = 0xFFFFFFFF;
    plan_projects();
    plan_brand();
    struct statfs disk = {};
    if (statfs(folder.parent_path().c_str(), &disk) != 0)
        throw last_system_error("statfs");
    // f_bavail leaves out the blocks reserved for the superuser.
    const auto room = static_cast<std::int64_t>(disk.f_bavail) * static_cast<std::int64_t>(disk.f_bsize);
    for (const PlannedFile& file : files) {
        const bool is_too_large = disk.f_type == FAT && file.size > LARGEST_IN_FAT;
        if (is_too_large || file.size > room)
            throw AppError(ErrorCode::DISK_FULL,
                           fmt::format("«{}» no cabe en ese disco{}.", file.source.filename().string(),
                                       is_too_large ? ", que solo admite archivos de hasta 4 GB" : ""))
                .with_detail(file.source.string())
                .with_recovery(is_too_large ? "No se ha copiado nada. Elige otro disco, o formatea ese como "
                                              "exFAT, con lo que se borra lo que tiene."
                                            : "No se ha copiado nada. Libera espacio o elige otro disco.");
    }
}

void Making::copy_files()
{
    std::int64_t copied = 0;
    for (const PlannedFile& planned : files) {
        job.check_cancelled();
        std::optional<FileHandle> source;
        try {
            // A file replaced by a link since planning fails to open here, and that ends the job.
            source.emplace(planned.source, O_RDONLY | O_NOFOLLOW);
        } catch (const std::system_error& failure) {
            // Somebody may delete a file, but not the disk.
            if (failure.code() == std::errc::no_such_file_or_directory && is_folder(planned.whole))
                continue;
            throw;
        }
        // Asked for only once the file is open, so a deleted file takes no name from a later one.
        const std::string rel = place_for(planned);
        const HashedCopy copy = copy_hashed(*source, folder / rel, job.token);
        BackupFile& entry = manifest.files.emplace_back(BackupFile{rel, copy.size, copy.sha256, {}});
        if (rel != fmt::format("{}/{}", planned.folder, planned.name))
            entry.own_name = planned.name;
        manifest.total_bytes += copy.size;
        copied += copy.size;
        // Files take the range from 0.05 to 0.95. The divisor is the largest of the three so that
        // files that grew can't push it further: 120 bytes copied of 100 planned still give 0.95.
        // The 1 avoids dividing by zero when all files are empty.
        job.progress(0.05 + 0.9 * static_cast<double>(copied) /
                                static_cast<double>(std::max({planned_bytes, copied, std::int64_t(1)})),
                     "Copiando carpetas de proyecto");
    }
}

// After all was copied, since a file may go meanwhile.
void Making::note_incomplete()
{
    if (!manifest.include_media)
        return;
    // A recording whose folder is gone counts as 0 here, since note_missing deals with those; this
    // adds the ones that are there but lack files.
    for (const PlacedProject& project : placed_projects(context))
        for (const RecordingSession& session : store::decode<RecordingSession>(
                 store::kind_of<RecordingSession>(),
                 context.database.query<std::string>(
                     "SELECT data FROM recording_sessions WHERE project_id = ?", project.id)))
            if (const auto missing = is_folder(session.root_dir) ? sessions::count_missing_files(session) : 0)
                manifest.missing.push_back({project.name, session.root_dir, {session.title}, missing});
}

void Making::write_manifest()
{
    // Has to follow all the other steps, as it writes down what they gathered. The flush comes
    // before the move, so the copy gets its final name only when its contents have been handed to
    // the disk.
    manifest.created_at = now_rfc3339();
    write_file_atomic(folder / MANIFEST, to_indented_json(manifest));
    // All at once, which takes a fraction of the time that it takes file by file.
    if (syncfs(FileHandle(folder, O_RDONLY | O_DIRECTORY).get()) != 0)
        throw last_system_error("syncfs");
}

std::string dated_name(std::string_view label)
{
    // In UTC. Rounded down to whole seconds, as %S would otherwise print fractions.
    return fmt::format("{}-{:%Y%m%d-%H%M%S}", label,
                       std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now()));
}

std::filesystem::path destination(AppContext& context, const BackupCreateArgs& args)
{
    // Blank text counts as no folder given. Only the default folder is created here.
    const std::string wanted(text::trim(args.dest_dir.value_or("")));
    if (!wanted.empty())
        return context.folders.authorize_path(wanted);
    std::filesystem::create_directories(copies_folder(context));
    return copies_folder(context);
}

// Of two copies of one second the later gets a number.
std::filesystem::path put_in_place(const std::filesystem::path& finished, const std::filesystem::path& wanted)
{
    // Tries the wanted name, then the same with "-2", "-3" and so on, until one is free.
    std::filesystem::path place = wanted;
    for (int number = 2; !put_in_place_if_free(finished, place); ++number)
        place = fmt::format("{}-{}", wanted.string(), number);
    return place;
}

}

// The unfinished folder's name is made from place, so place has to be declared before it in the
// class. Sharing a parent keeps the final move on one disk, the leading dot makes plan skip the
// folder, and the random part separates copies begun in the same second.
NewCopy::NewCopy(AppContext& context, const BackupCreateArgs& args, std::string_view label,
                 const JobHandle& job)
    : context(context), include_media(args.include_media), job(job),
      place(destination(context, args) / dated_name(label)),
      unfinished(context,
                 place.parent_path() / fmt::format(".{}-{}", place.filename().string(), random_hex(4)))
{
}

BackupSummary NewCopy::make()
{
    std::filesystem::create_directory(unfinished.path);
    // It holds whatever the data folder does, and other users of the computer may get at the disk. Some
    // memory sticks know no owners.
    std::error_code ignored;
    std::filesystem::permissions(unfinished.path, std::filesystem::perms::owner_all, ignored);
    // This plan is thrown away. The second one is made after the database was copied, so files
    // that arrived meanwhile are included.
    if (include_media)
        Making(context, include_media, unfinished.path, job).require_room();
    Making making(context, include_media, unfinished.path, job);
    making.copy_database();
    making.plan_projects();
    making.plan_brand();
    making.copy_files();
    making.note_incomplete();
    making.write_manifest();
    return summarize(put_in_place(unfinished.path, place), making.manifest);
}

void note_copy(Transaction& transaction, const BackupSummary& copy)
{
    audit::record(transaction, {.kind = AuditKind::BACKUP_CREATED,
                                .detail = {{"files", copy.files},
                                           {"bytes", copy.total_bytes},
                                           {"include_media", copy.include_media}}});
}

BackupSummary make_copy(AppContext& context, const BackupCreateArgs& args, std::string_view label,
                        const JobHandle& job)
{
    // If this throws, neither the audit record nor the event is made, so both speak only of copies
    // that are in place.
    const BackupSummary copy = NewCopy(context, args, label, job).make();
    context.database.write([&](Transaction& transaction) { note_copy(transaction, copy); });
    entity_changed(context.events, EntityKind::BACKUP, copy.dir);
    job.progress(1.0, copy.missing.empty() ? "Copia terminada" : "Copia terminada, pero faltan grabaciones");
    return copy;
}

}
