#pragma once

#include "core/context.h"
#include "domain/records/projects.h"

// Identities, and the projects under which all work is filed.
namespace vellamor::projects
{

// Every project has these below its own.
inline constexpr std::string_view FOLDERS[] = {"originales", "proxies", "derivados", "exportaciones",
                                               "documentos"};

// The first call makes one without a name.
Identity current_identity(Database& database);
Identity current_identity(Transaction& transaction);
Identity update_identity(AppContext& context, const std::string& display_name,
                         const std::optional<std::string>& orcid_id);

struct NewProject {
    std::string name;
    std::string description;
    std::optional<std::string> line_id;
    std::optional<std::string> series_id;
};
RECORD(NewProject, name, DEFAULTED(description), line_id, series_id)

// With its folders.
Project create(AppContext& context, const NewProject& wanted);
// A project in the trash is not found, and not listed.
Project get(Queries& database, const std::string& id);
// The id that its mark names. Nothing when it has none, and nobody's when it can't be read.
std::optional<std::string> project_of_folder(const std::filesystem::path& folder);
// Whether the project's own folder lies there, and not some other in its place, as where a drive was
// unplugged.
bool is_own_folder(const std::string& project_id, const std::filesystem::path& folder);
// Fails when it isn't there: made anew, the project would lie in two places. Whoever writes into a project
// asks for it, and makes none of the folders above.
std::filesystem::path folder_of(const Project& project);
// By this it is known from now on. It goes on being one without it, as on a drive that can't be written on.
void mark_folder(const std::string& project_id, const std::filesystem::path& folder);
// Those that were made before there were marks, as far as the program may write there.
void mark_folders(AppContext& context);
// A restored copy brings projects whose folders nobody has chosen on this computer. Where the mark is the
// project's own, the program had been at work there before, and may be again. Their disks may come later.
void open_marked_folders(AppContext& context, Queries& library);
// The last changed first.
std::vector<Project> list(Queries& database, bool include_archived);
// A new name leaves the project's folder where it is.
Project update(AppContext& context, const std::string& id, const ProjectPatch& patch);

// For what is made without choosing a project. Made by the first call, and again once it is in the trash.
Project default_project(AppContext& context);
// Fails when what says which one it is is damaged: another one takes its place then.
void require_readable_default(AppContext& context);

// What a program left behind that was killed while it made a project. Only to be called while nobody makes
// one.
void remove_abandoned_folders(AppContext& context);

// The text as the name of a folder or file: never empty.
std::string folder_name(std::string_view title);
// The same for a file whose ending matters, which stays whatever the length of the rest.
std::string file_name(std::string_view title, std::string_view ending);

}
