/*
 * Brings files that a project lacks back from another folder. The source is either the root of a
 * full copy, whose manifest tells which files are the project's, or an old project folder, which
 * is walked directly. Both give one list of ReturningFile for Returning to restore. The restoring
 * runs before the write transaction, which then only stores the outcome.
 */
#include "library/copies/fetching.h"

#include "core/error.h"
#include "core/folder_usage.h"
#include "domain/projects.h"
#include "library/archive/project_folders.h"
#include "library/copies/restored_files.h"

namespace vellamor::library
{

static std::vector<ReturningFile> files_in(const std::filesystem::path& folder)
{
    std::vector<ReturningFile> files;
    each_file(folder, [&](const std::filesystem::path& file, std::int64_t) {
        // Judged below the chosen folder only, so a hidden folder above it doesn't matter, while
        // "a/.tmp/b.wav" is left out for its middle part. The digest stays empty, as no manifest
        // gives one.
        const auto rel = file.lexically_relative(folder);
        // What is hidden is work that was cut off.
        if (std::ranges::none_of(rel, [](const auto& part) { return part.string().starts_with('.'); }))
            files.push_back({.source = file, .rel = rel.string(), .sha256 = {}});
    });
    return files;
}

static std::vector<ReturningFile> files_in_copy(AppContext& context, const std::filesystem::path& copy,
                                                const Project& project)
{
    // The slash added to the folder's name keeps "x/Boda" from also taking the files of
    // "x/Boda-2".
    const BackupManifest manifest = read_manifest(context, copy);
    std::vector<ReturningFile> files;
    for (const BackupProject& copied : manifest.projects)
        if (copied.id == project.id && copied.folder)
            for (const BackupFile& file : manifest.files)
                if (file.rel.starts_with(*copied.folder + "/") && is_plain_path(file.rel) &&
                    is_plain_path(place_below(file, *copied.folder)))
                    files.push_back({context.folders.authorize_path(copy / file.rel),
                                     place_below(file, *copied.folder), file.sha256});
    // Also reached when the copy lists the project without a folder, as one made without media
    // does.
    if (files.empty())
        throw AppError::not_found("ningún archivo de este proyecto en la copia")
            .with_recovery("Elige otra copia completa, o la carpeta antigua del proyecto.");
    return files;
}

ProjectFetchResult fetch_files(AppContext& context, const JobHandle& job, const ProjectFetchArgs& args)
{
    const Project project = projects::get(context, args.id);
    const auto folder = context.folders.authorize_path(args.folder);
    // Of a full copy, whoever looks for his recordings names the whole of it.
    const bool is_copy = is_folder(folder / PROJECTS) && copy_around(folder) == folder;
    if (!is_copy && !is_folder(folder / "originales"))
        throw AppError::invalid_input(
            "La carpeta no parece un proyecto de Vellamor: falta la subcarpeta «originales».")
            .with_recovery("Elige la carpeta que contiene «originales», «proxies», «derivados»…");
    if (is_within(project.root_dir, folder))
        throw AppError::invalid_input("Es la carpeta que el proyecto ya tiene.");
    job.progress({}, "Copiando los archivos que faltan");
    Returning returning(context, context.database, job.token);
    returning.restore_project(project.id,
                              is_copy ? files_in_copy(context, folder, project) : files_in(folder));
    context.database.write([&](Transaction& transaction) {
        returning.store_places(transaction);
        returning.keep_folders(transaction);
    });
    // Counted after the transaction, so that the places just stored are taken into account.
    return {.copied = returning.result.copied,
            .conflicts = std::move(returning.result.conflicts),
            .incomplete = count_incomplete_recordings(context, project.id)};
}

}
