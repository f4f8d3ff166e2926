#include "domain/projects.h"

#include "core/files.h"
#include "core/finally.h"
#include "core/id.h"
#include "core/settings.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/kinds.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

namespace vellamor::projects
{

namespace
{

const std::string DEFAULT_PROJECT = "core.default_project_id";

// In a project's folder, with the project's id in it.
constexpr std::string_view MARK = ".vellamor-proyecto";

std::optional<Identity> oldest_identity(Queries& database)
{
    return database.query_first<Identity>("SELECT * FROM identities ORDER BY created_at, id LIMIT 1");
}

std::string checked_name(std::string_view name)
{
    const std::string_view trimmed = text::trim(name);
    if (trimmed.empty())
        throw AppError::invalid_input("El proyecto necesita un nombre.");
    return std::string(trimmed);
}

// The folders come first, so that no project is ever without them.
Project make_folders(AppContext& context, const NewProject& wanted)
{
    const std::string name = checked_name(wanted.name);
    Project project = {.id = new_id(),
                       .identity_id = current_identity(context).id,
                       .line_id = wanted.line_id,
                       .series_id = wanted.series_id,
                       .name = name,
                       .description = wanted.description};
    const auto root =
        context.paths.projects_dir / fmt::format("{} [{}]", folder_name(project.name), project.id.substr(28));
    for (const std::string_view folder : FOLDERS)
        std::filesystem::create_directories(root / folder);
    project.root_dir = root.string();
    return project;
}

// Only what is empty goes.
void remove_folders(const std::filesystem::path& root)
{
    std::error_code ignored;
    for (const std::string_view folder : FOLDERS)
        std::filesystem::remove(root / folder, ignored);
    std::filesystem::remove(root, ignored);
}

// Makes the folders, then stores what they are for. They go again unless it is stored.
template <class Store>
Project with_folders(AppContext& context, const NewProject& wanted, const Store& store)
{
    const Project fresh = make_folders(context, wanted);
    std::optional<Project> stored;
    const Finally tidy_up([&] {
        if (!stored || stored->id != fresh.id)
            remove_folders(fresh.root_dir);
    });
    stored = context.database.write([&](Transaction& transaction) { return store(transaction, fresh); });
    if (stored->id == fresh.id)
        mark_folder(fresh.id, fresh.root_dir);
    return *stored;
}

Project save(AppContext& context, Transaction& transaction, const Project& project)
{
    store::save(context, transaction, project);
    return store::get<Project>(transaction, project.id);
}

// Fails when the setting or its project can't be read.
std::optional<Project> read_default_project(Queries& database)
{
    const auto id = settings::get<std::string>(database, DEFAULT_PROJECT);
    return id ? store::find<Project>(database, *id) : std::nullopt;
}

std::optional<Project> known_default_project(Queries& database)
{
    try {
        return read_default_project(database);
    } catch (const std::exception&) {
        // Quick recordings need a place all the same, and the page can't open without one. The diagnostics
        // tell of it.
        return std::nullopt;
    }
}

}

Identity current_identity(Database& database)
{
    if (auto identity = oldest_identity(database))
        return std::move(*identity);
    return database.write([](Transaction& transaction) { return current_identity(transaction); });
}

Identity current_identity(Transaction& transaction)
{
    if (auto identity = oldest_identity(transaction))
        return std::move(*identity);
    const std::string now = now_rfc3339();
    const Identity identity = {.id = new_id(), .created_at = now, .updated_at = now};
    transaction.insert("identities", identity);
    return identity;
}

Identity update_identity(AppContext& context, const std::string& display_name,
                         const std::optional<std::string>& orcid_id)
{
    return context.database.write([&](Transaction& transaction) {
        Identity identity = current_identity(transaction);
        identity.display_name = display_name;
        identity.orcid_id = orcid_id;
        store::save(context, transaction, identity);
        return store::get<Identity>(transaction, identity.id);
    });
}

Project create(AppContext& context, const NewProject& wanted)
{
    return with_folders(context, wanted, [&](Transaction& transaction, const Project& project) {
        // Another window may have deleted them meanwhile.
        const auto require = [&](std::string_view table, const auto& id, std::string_view called) {
            if (id && !transaction.query_first<std::string>(
                          fmt::format("SELECT id FROM {} WHERE id = ?", table), *id))
                throw AppError::not_found(called);
        };
        require("editorial_lines", project.line_id, "línea editorial");
        require("series", project.series_id, "serie");
        return save(context, transaction, project);
    });
}

Project get(Queries& database, const std::string& id)
{
    return store::get<Project>(database, id);
}

std::optional<std::string> project_of_folder(const std::filesystem::path& folder)
{
    std::error_code unreachable;
    if (!std::filesystem::is_regular_file(folder / MARK, unreachable))
        return std::nullopt;
    try {
        return std::string(text::trim(read_file(folder / MARK)));
    } catch (const std::exception&) {
        return "";
    }
}

bool is_own_folder(const std::string& project_id, const std::filesystem::path& folder)
{
    if (const auto marked = project_of_folder(folder))
        return marked == project_id;
    // What is made by itself in an empty folder is neither of these.
    std::error_code unreachable;
    return std::filesystem::is_directory(folder / "originales", unreachable) ||
           std::filesystem::is_directory(folder / "documentos", unreachable);
}

void mark_folder(const std::string& project_id, const std::filesystem::path& folder)
{
    try {
        write_file_atomic(folder / MARK, project_id + "\n");
    } catch (const std::exception& failure) {
        spdlog::info("la carpeta de un proyecto se queda sin marca: {}", failure.what());
    }
}

namespace
{

std::vector<Project> all_projects(Queries& database)
{
    return database.query<Project>("SELECT * FROM projects");
}

bool is_allowed(const AppContext& context, const std::filesystem::path& folder)
{
    try {
        context.folders.authorize_path(folder);
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

}

void mark_folders(AppContext& context)
{
    // A record may point anywhere, and a mark lets the program in.
    for (const Project& project : all_projects(context))
        if (!project_of_folder(project.root_dir) && is_own_folder(project.id, project.root_dir) &&
            is_allowed(context, project.root_dir))
            mark_folder(project.id, project.root_dir);
}

void open_marked_folders(AppContext& context, Queries& library)
{
    for (const Project& project : all_projects(library))
        if (!is_allowed(context, project.root_dir) && project_of_folder(project.root_dir) == project.id) {
            context.authorize_for_good(project.root_dir);
            entity_changed(context.events, EntityKind::PROJECT, project.id);
        }
}

void require_readable_default(AppContext& context)
{
    try {
        read_default_project(context);
    } catch (const std::exception& damage) {
        throw AppError(ErrorCode::INTEGRITY,
                       "No se puede leer cuál es el proyecto de las grabaciones rápidas: irán a uno "
                       "nuevo. El de antes sigue en Archivo.")
            .with_detail(to_app_error(damage).detail.value_or(""));
    }
}

std::filesystem::path folder_of(const Project& project)
{
    if (!is_own_folder(project.id, project.root_dir))
        throw AppError(ErrorCode::NOT_FOUND, "No se encuentra la carpeta del proyecto.")
            .with_detail(project.root_dir)
            .with_recovery("Devuélvela a su sitio o conecta el disco en el que está, y vuelve a intentarlo.");
    return project.root_dir;
}

std::vector<Project> list(Queries& database, bool include_archived)
{
    auto projects = store::list_all<Project>(database);
    std::erase_if(projects, [&](const Project& project) { return project.archived && !include_archived; });
    return projects;
}

Project update(AppContext& context, const std::string& id, const ProjectPatch& patch)
{
    return context.database.write([&](Transaction& transaction) {
        Project project = get(transaction, id);
        if (patch.name)
            project.name = checked_name(*patch.name);
        project.description = patch.description.value_or(project.description);
        project.status = patch.status.value_or(project.status);
        project.tags = patch.tags.value_or(project.tags);
        project.archived = patch.archived.value_or(project.archived);
        if (patch.line_id)
            project.line_id = patch.line_id->empty() ? std::nullopt : patch.line_id;
        if (patch.series_id)
            project.series_id = patch.series_id->empty() ? std::nullopt : patch.series_id;
        return save(context, transaction, project);
    });
}

Project default_project(AppContext& context)
{
    if (auto known = known_default_project(context))
        return std::move(*known);
    const NewProject wanted = {.name = "Sesiones rápidas",
                               .description = "Proyecto por defecto para grabaciones Ziz Udir.",
                               .line_id = {},
                               .series_id = {}};
    return with_folders(context, wanted, [&](Transaction& transaction, const Project& fresh) {
        if (auto known = known_default_project(transaction))
            return std::move(*known);
        settings::set(transaction, DEFAULT_PROJECT, fresh.id);
        return save(context, transaction, fresh);
    });
}

void remove_abandoned_folders(AppContext& context)
{
    // A folder on a disk that isn't there today is none of these.
    const auto roots = context.database.query<std::string>("SELECT root_dir FROM projects");
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator(context.paths.projects_dir, ignored))
        if (entry.is_directory(ignored) && std::ranges::find(roots, entry.path().string()) == roots.end())
            remove_folders(entry.path());
}

namespace
{

std::string without_forbidden(std::string_view title)
{
    constexpr std::u32string_view FORBIDDEN(U"\0\"*/:<>?\\|", 10);

    std::u32string characters = text::to_characters(title);
    for (char32_t& character : characters) {
        if (FORBIDDEN.find(character) != std::u32string_view::npos)
            character = U'-';
        // Marks of direction would turn the end of the name around: "-BORRADOR.txt".
        else if (character < 0x20 || (character >= 0x7F && character <= 0x9F) ||
                 (character >= 0x202A && character <= 0x202E) || (character >= 0x2066 && character <= 0x2069))
            character = U' ';
    }
    const std::string clean = text::from_characters(characters);
    std::string_view name = text::trim(clean);
    const auto first = name.find_first_not_of('.');
    name = first == std::string_view::npos ? "" : name.substr(first, name.find_last_not_of('.') + 1 - first);
    std::string joined = text::join(text::split_white_space(name), " ");
    return joined.empty() ? "sin-titulo" : joined;
}

}

std::string folder_name(std::string_view title)
{
    constexpr std::size_t MOST_CHARACTERS = 120;
    // A file system takes 255 bytes, and callers add something.
    constexpr std::size_t MOST_BYTES = 240;

    const std::string name = without_forbidden(title);
    std::size_t count = MOST_CHARACTERS;
    while (text::first_characters(name, count).size() > MOST_BYTES)
        --count;
    return std::string(text::first_characters(name, count));
}

std::string file_name(std::string_view title, std::string_view ending)
{
    return fitting_file_name(without_forbidden(title), ending);
}

}
