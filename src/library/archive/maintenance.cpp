/*
 * Compares what the database names with what lies on the disk, links a project to another folder,
 * and deletes light copies and cached files. reconcile walks the projects in scope and hands one
 * ReconcileResult to the check functions, which add their counts and broken references to it.
 * relocate_project changes the stored paths first and then calls reconcile, so that the presence
 * flags are judged in the new folder. preview_cleanup and clean_up share each_disposable, which
 * decides file by file what may go.
 */
#include "library/archive/maintenance.h"

#include "core/folder_usage.h"
#include "core/store/store.h"
#include "core/store/stored_paths.h"
#include "core/text.h"
#include "core/time.h"
#include "core/undisturbed_work.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"
#include "domain/records/sessions.h"
#include "domain/sessions/only_in_light_copies.h"
#include "library/archive/project_folders.h"
#include "library/copies/manifest.h"

#include <map>

namespace vellamor::library
{

namespace
{

std::vector<Project> projects_in_scope(AppContext& context, const std::optional<std::string>& id)
{
    // A single project is wrapped in a vector, so that callers loop in the same way with or
    // without an id.
    return id ? std::vector{projects::get(context, *id)} : projects::list(context, true);
}

// Of a recording, only what tells where its files lie.
struct SegmentFile {
    std::string file;
    std::int64_t size_bytes = 0;
};
RECORD(SegmentFile, file, size_bytes)

struct TrackFiles {
    // Relative to the root_dir of the session, to which check_session joins it.
    std::string dir;
    std::string device_label;
    std::vector<SegmentFile> segments;
};
RECORD(TrackFiles, dir, device_label, segments)

struct SessionFiles {
    std::string id;
    std::string title;
    std::string root_dir;
    std::vector<TrackFiles> tracks;
};
RECORD(SessionFiles, id, title, root_dir, tracks)

// Those that are gone, and those that are shorter or longer than they were left. One look at the folder: a
// recording has thousands of files.
std::size_t count_missing(const std::filesystem::path& folder, const std::vector<SegmentFile>& segments)
{
    // Sizes by bare file name. The iterator doesn't go into subfolders, so a segment is found only
    // if it lies directly in the track's folder.
    std::map<std::string, std::int64_t> sizes;
    std::error_code failure;
    std::filesystem::directory_iterator entry(folder, failure);
    // The error codes keep a bad disk from throwing. A folder that can't be opened leaves the map
    // empty, and all its segments count as missing; a failure halfway ends the loop, and the names
    // not yet read count as missing too.
    for (; !failure && entry != std::filesystem::directory_iterator(); entry.increment(failure))
        if (std::error_code unreadable; entry->is_regular_file(unreadable)) {
            const auto size = entry->file_size(unreadable);
            if (!unreadable)
                sizes.emplace(entry->path().filename(), static_cast<std::int64_t>(size));
        }
    // With a.wav stored as 10 bytes and b.wav as 20, a folder that has a.wav with 10 and b.wav
    // with 12 gives 1. A file that the library doesn't name makes no difference.
    return std::ranges::count_if(segments, [&](const SegmentFile& segment) {
        const auto found = sizes.find(segment.file);
        return found == sizes.end() || found->second != segment.size_bytes;
    });
}

void check_session(const SessionFiles& session, ReconcileResult& result)
{
    ++result.sessions_checked;
    // Without the root no track can be there, so one entry stands for the whole session instead of
    // one for each track.
    if (!is_folder(session.root_dir)) {
        result.broken.push_back({"session_root", session.id, session.title, session.root_dir});
        return;
    }
    for (const TrackFiles& track : session.tracks) {
        const auto folder = std::filesystem::path(session.root_dir) / track.dir;
        // Zero is false, so a whole track adds nothing. Otherwise a track gets one entry however
        // many files it lacks: with 2 of 3 gone, the text says "faltan o están incompletos 2 de 3
        // archivos".
        if (const std::size_t missing = count_missing(folder, track.segments))
            result.broken.push_back(
                {"segment", session.id,
                 fmt::format("{}: {} {} de {} archivos de la pista {}", session.title,
                             missing == 1 ? "falta o está incompleto" : "faltan o están incompletos", missing,
                             track.segments.size(), track.device_label),
                 folder.string()});
    }
}

struct StoredAsset {
    std::string id;
    std::string path;
    // What was noted at the last look, which check_assets corrects.
    bool present = false;
};
RECORD(StoredAsset, id, path, present)

bool is_whole_file(const std::filesystem::path& path)
{
    std::error_code unreachable;
    // The order matters: file_size reports a failure as the largest possible number, which is
    // above zero, so the error code has to be read after it. An empty file counts as not there.
    return std::filesystem::is_regular_file(path, unreachable) &&
           std::filesystem::file_size(path, unreachable) > 0 && !unreachable;
}

// Those of a project, or what belongs to none, such as logos.
void check_assets(AppContext& context, const std::optional<std::string>& project_id,
                  const std::filesystem::path& root, ReconcileResult& result)
{
    // IS, unlike =, also matches NULL, so that the same query finds the assets without a project
    // when no id is given.
    for (const StoredAsset& asset : context.database.query<StoredAsset>(
             "SELECT id, path, present FROM assets WHERE project_id IS ?", project_id)) {
        // An empty root gives the stored path back unchanged, and so does a stored path that is
        // absolute.
        const auto path = root / asset.path;
        const bool is_there = is_whole_file(path);
        ++result.assets_checked;
        if (!is_there) {
            ++result.assets_missing;
            result.broken.push_back({"asset", asset.id, asset.path, path.string()});
        }
        // Only a change is written. A file that is back while its flag was 0 adds one to
        // assets_restored; one that is gone while its flag was 1 adds nothing there, but the flag
        // becomes 0. A file that stays away is counted as missing on every run without another
        // write.
        if (is_there == asset.present)
            continue;
        result.assets_restored += is_there;
        context.database.execute("UPDATE assets SET present = ? WHERE id = ?", is_there, asset.id);
    }
}

struct ShownPicture {
    std::string deck_id;
    std::string title;
    std::string path;
};
RECORD(ShownPicture, deck_id, title, path)

void check_pictures(Queries& database, const std::string& project_id, ReconcileResult& result)
{
    // json_tree goes through the whole deck, so the two keys are found at whatever depth they lie.
    // DISTINCT counts a picture once per deck even if ten slides show it; two decks with the same
    // picture count it twice. The check on the type leaves out keys that hold null.
    for (ShownPicture& picture : database.query<ShownPicture>(
             "SELECT DISTINCT decks.id AS deck_id, title, part.value AS path FROM decks, "
             "json_tree(decks.data) AS "
             "part WHERE project_id = ? AND part.key IN ('image_path', 'logo_path') AND part.type = 'text'",
             project_id)) {
        ++result.assets_checked;
        // The path is used as stored, without the project's root in front of it.
        if (is_whole_file(picture.path))
            continue;
        ++result.assets_missing;
        result.broken.push_back(
            {"picture", std::move(picture.deck_id), std::move(picture.title), std::move(picture.path)});
    }
}

// Nothing when the project has none. A link could lead to somebody else's files.
std::optional<std::filesystem::path> proxies_of(AppContext& context, const Project& project)
{
    const auto proxies = std::filesystem::path(project.root_dir) / "proxies";
    // A project that has no light copies yet is an ordinary case, not an error.
    if (!is_folder(proxies))
        return std::nullopt;
    // The root goes through authorize_path as well, so that both sides of the comparison are in
    // the same form. The subfolder has to come out directly below the root under its own name; if
    // it leads elsewhere, the throw ends the whole preview or clean-up.
    const auto normal = context.folders.authorize_path(proxies);
    if (normal != context.folders.authorize_path(project.root_dir) / "proxies")
        throw AppError(ErrorCode::PERMISSION_DENIED,
                       "La carpeta de copias ligeras no es la esperada; no se limpia nada.")
            .with_detail(normal.string());
    return normal;
}

// What a clean-up would delete in a folder.
void each_disposable(const std::filesystem::path& folder, const std::map<std::string, std::string>& kept,
                     const std::function<void(const std::filesystem::path& file, std::int64_t bytes)>& use)
{
    // Two rules spare a file: a part of its full path is named exactly "originales", or a part
    // below the folder is the id of a kept recording. With "s1" kept, proxies/s1/a.mp4 stays and
    // proxies/s2/a.mp4 is passed on. The ids are looked for below the folder alone, so that the
    // names above it have no say.
    each_file(folder, [&](const std::filesystem::path& file, std::int64_t bytes) {
        const auto below = file.lexically_relative(folder);
        if (std::ranges::find(file, "originales") == file.end() &&
            std::ranges::none_of(below, [&](const auto& part) { return kept.contains(part.string()); }))
            use(file, bytes);
    });
}

FolderUsage measure_disposable(const std::filesystem::path& folder,
                               const std::map<std::string, std::string>& kept)
{
    FolderUsage usage;
    // The same walk as in delete_files, but it only adds up.
    each_disposable(folder, kept, [&](const auto&, std::int64_t bytes) {
        ++usage.files;
        usage.bytes += bytes;
    });
    return usage;
}

void delete_files(const std::filesystem::path& folder, const std::map<std::string, std::string>& kept,
                  CleanupResult& result)
{
    each_disposable(folder, kept, [&](const std::filesystem::path& file, std::int64_t bytes) {
        std::error_code failure;
        // remove gives false both for a file that is already gone and for one that can't be
        // deleted. Neither is counted, and the walk goes on with the next file.
        if (std::filesystem::remove(file, failure)) {
            ++result.files_removed;
            result.bytes_freed += bytes;
        }
    });
}

}

static AppError of_other_project(const std::string& name)
{
    return AppError::conflict(fmt::format("La carpeta es de otro proyecto: «{}».", name))
        .with_recovery("Elige la carpeta de este proyecto: la que contiene sus «originales».");
}

static std::optional<std::string> name_of_project(Queries& database, const std::string& id)
{
    // Projects in the trash are found too, so their folders still count as belonging to this
    // library.
    return database.query_first<std::string>("SELECT name FROM projects WHERE id = ?", id);
}

bool is_of_other_library(Queries& database, const std::filesystem::path& folder)
{
    const auto marked = projects::project_of_folder(folder);
    // A folder without a mark gives false, as does one whose mark names a project in the table.
    return marked && !name_of_project(database, *marked);
}

// The project's folder, whatever it lacks; or one without a mark that looks like one.
static void require_linkable(Queries& database, const std::filesystem::path& folder,
                             const ProjectRelocateArgs& args)
{
    const auto marked = projects::project_of_folder(folder);
    // The project's own mark is enough, even if «originales» is missing. An absent mark is never
    // equal to the id.
    if (marked == args.id)
        return;
    // Comes before takes_over is looked at: a folder of another project in this library is refused
    // whatever the user has confirmed.
    if (const auto other = marked ? name_of_project(database, *marked) : std::nullopt)
        throw of_other_project(*other);
    // With takes_over a folder marked by an unknown project passes, and the check for «originales»
    // below doesn't apply to it, since it has a mark.
    if (marked && !args.takes_over)
        throw AppError::conflict("La carpeta es de un proyecto que esta biblioteca no conoce.")
            .with_recovery("Enlázala desde Archivo, donde puedes decir que es la de este proyecto.");
    if (!marked && !is_folder(folder / "originales"))
        throw AppError::invalid_input(
            "La carpeta no parece un proyecto de Vellamor: falta la subcarpeta «originales».")
            .with_recovery("Elige la carpeta que contiene «originales», «proxies», «derivados»…");
}

Project relocate_project(AppContext& context, const ProjectRelocateArgs& args)
{
    // The result is dropped. The call is there so that an unknown project fails before the folder
    // is looked at.
    projects::get(context, args.id);
    const auto folder = context.folders.authorize_path(args.new_root);
    if (!is_folder(folder))
        throw AppError::invalid_input("La carpeta indicada no existe.");
    if (const auto copy = copy_around(folder))
        throw AppError::conflict("La carpeta es parte de una copia de seguridad.")
            .with_detail(copy->string())
            .with_recovery("Si el proyecto trabajara en ella, la copia dejaría de serlo. Copia sus archivos "
                           "al proyecto, o restaura la copia.");
    // The checks and the change of paths share one transaction. The project is read again in it,
    // because move_paths needs the root_dir that is stored at that moment as the one to replace.
    context.database.write([&](Transaction& transaction) {
        // It would go on storing the folder that it began in.
        if (context.recording_active)
            throw AppError::conflict("Hay una grabación en curso. Detenla antes de enlazar la carpeta.");
        const Project project = projects::get(transaction, args.id);
        require_linkable(transaction, folder, args);
        if (const auto other = other_project_there(transaction, project.id, folder, false))
            throw of_other_project(*other);
        store::move_paths(context, transaction, project.root_dir, text::valid_utf8(folder.string()));
        transaction.execute("UPDATE projects SET updated_at = ? WHERE id = ?", now_rfc3339(), project.id);
    });
    // A throw in the transaction skips this line, so a refused folder keeps the mark it had.
    projects::mark_folder(args.id, folder);
    // Has to follow the change of root_dir, which it reads from the database. Its report is
    // dropped; what counts here are the presence flags that it sets.
    reconcile(context, args.id);
    return projects::get(context, args.id);
}

CleanupPreview preview_cleanup(AppContext& context, const OptionalProjectArg& args)
{
    CleanupPreview preview;
    // Titles by recording id. The ids are also folder names, both under "sesiones" in the cache
    // and under a project's proxies.
    const auto kept = sessions::only_in_light_copies(context);
    // Of the others there is nothing to keep.
    const auto note_kept = [&](const std::filesystem::path& folder) {
        for (const auto& [id, title] : kept)
            if (measure_folder(folder / id).files > 0)
                preview.kept.push_back(title);
    };
    note_kept(context.paths.cache_dir / "sesiones");
    // A project whose folder isn't its own is named in away and not measured. One without proxies,
    // or with nothing to delete in them, gets no line at all.
    for (const Project& project : projects_in_scope(context, args.project_id))
        if (!projects::is_own_folder(project.id, project.root_dir)) {
            preview.away.push_back(project.name);
        } else if (const auto proxies = proxies_of(context, project)) {
            note_kept(*proxies);
            if (const FolderUsage usage = measure_disposable(*proxies, kept); usage.files > 0)
                preview.items.push_back({project.id, project.name, usage.files, usage.bytes});
        }
    // The cache is measured as a whole, even when a single project was asked for.
    const FolderUsage cached = measure_disposable(context.paths.cache_dir, kept);
    preview.cache_files = cached.files;
    preview.cache_bytes = cached.bytes;
    return preview;
}

CleanupResult clean_up(AppContext& context, const CleanupArgs& args)
{
    const AppError busy =
        AppError::conflict(
            "Hay tareas en curso que pueden estar usando las copias ligeras. Espera a que terminen.")
            .with_recovery("Consulta las tareas en la barra de estado y vuelve a intentarlo cuando acaben.");
    // Has to be a named variable: it lives until the function returns, and so spans the judging,
    // the deleting and the updates. A temporary would be gone before the next statement.
    const UndisturbedWork alone(
        context,
        {.recording = AppError::conflict("Hay una grabación en curso. Espera a que termine."), .jobs = busy});
    // All are judged before the first file goes.
    std::vector<std::pair<std::string, std::filesystem::path>> targets;
    // proxies_of can throw. If the third project's folder is refused, the first two still have all
    // their files.
    for (const Project& project : projects_in_scope(context, args.project_id))
        if (const auto proxies = proxies_of(context, project))
            targets.emplace_back(project.id, *proxies);
    // Done even when the cache is not to be cleaned, and before the first deletion, so that a
    // refusal leaves everything in place.
    const auto cache = context.folders.authorize_path(context.paths.cache_dir);

    const auto kept = sessions::only_in_light_copies(context);
    CleanupResult result;
    for (const auto& [project, folder] : targets) {
        delete_files(folder, kept, result);
        // One transaction per project, after its files. If the program ends between the two, the
        // flags still say present until reconcile looks at the disk.
        context.database.write([&](Transaction& transaction) {
            transaction.execute("UPDATE assets SET present = 0 WHERE project_id = ? AND class = 'PROXY'",
                                project);
            // Announced after the commit, so that whoever reads the project on hearing of it finds
            // the new flags. The callback holds its own copy of the id.
            transaction.after_commit(
                [&context, id = project] { entity_changed(context.events, EntityKind::PROJECT, id); });
        });
    }
    if (args.include_cache)
        delete_files(cache, kept, result);
    return result;
}

ReconcileResult reconcile(AppContext& context, const std::optional<std::string>& project_id)
{
    ReconcileResult result;
    for (const Project& project : projects_in_scope(context, project_id)) {
        // Unlike a lost session root, this doesn't end the check: the assets are still looked for,
        // so their flags are cleared while the folder is away and set again by a later run.
        if (!projects::is_own_folder(project.id, project.root_dir))
            result.broken.push_back({"project_root", project.id, project.name, project.root_dir});
        check_assets(context, project.id, project.root_dir, result);
        check_pictures(context, project.id, result);
        for (const SessionFiles& session : store::list_parts<RecordingSession, SessionFiles>(
                 context, {.key = "project_id", .value = project.id, .limit = {}}))
            check_session(session, result);
    }
    // What belongs to no project is looked at only when all are checked. Its paths have no root to
    // be joined to.
    if (!project_id)
        check_assets(context, std::nullopt, {}, result);
    return result;
}

}
