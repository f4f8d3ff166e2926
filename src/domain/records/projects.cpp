#include "domain/records/projects.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const Identity*)
{
    static const store::DocumentKind kind = store::describe<Identity>({
        .table = "identities",
        .entity = EntityKind::IDENTITY,
        .plural = "",
        .in_columns = true,
        // The author's own files, in the data folder.
        .called = "identidad",
        .details = {{"brand_fonts", "", {"path"}},
                    {"brand_logos", "", {"path"}},
                    {"brand_exports", "", {"path"}}},
    });
    return kind;
}

const store::DocumentKind& document_kind(const Project*)
{
    static const store::DocumentKind kind =
        store::describe<Project>(
            {
                .table = "projects",
                .entity = EntityKind::PROJECT,
                .plural = "",
                .in_columns = true,
                .trash = {.holds = "deleted_at IS NOT NULL",
                          .explain =
                              [](Queries& database, const std::string& id) {
                                  const auto name = database.query_first<std::string>(
                                      "SELECT name FROM projects WHERE id = ?", id);
                                  return AppError(ErrorCode::NOT_FOUND,
                                                  fmt::format("El proyecto «{}» está en la papelera.", *name))
                                      .with_remedy({"Restaurar el proyecto", "library.project_undelete", id});
                              }},
                .called = "proyecto",
                // What was done with it stands there by its title.
                .details = {{"jobs", "project_id"}, {"deck_images", "project_id", {"path"}}},
                .paths = {"root_dir"},
                .index_entry =
                    [](const Project& project) {
                        return projects::IndexEntry{
                            .title = project.name, .body = project.description, .project_id = project.id};
                    },
            });
    return kind;
}

}
