#pragma once

#include "core/context.h"
#include "domain/records/projects.h"

#include <filesystem>

// What lies where on the disk: a user moves, renames and empties folders without telling.
namespace vellamor::library
{

struct ListedFile {
    std::filesystem::path path;
    std::int64_t size = 0;
};

// Every file below the folder, by its path. Links aren't followed, and what can't be read is left out.
std::vector<ListedFile> list_files(const std::filesystem::path& folder);

bool is_folder(const std::filesystem::path& path);

// The folders of the project's recordings that lie outside its own.
std::vector<std::string> recordings_elsewhere(Queries& database, const std::string& project_id,
                                              const std::filesystem::path& root);

// The name of another project whose folder, or one of whose recordings, the folder is or holds; also one that
// holds the folder when that matters. Those in the trash count.
std::optional<std::string> other_project_there(Queries& database, const std::string& project_id,
                                               const std::filesystem::path& folder, bool may_lie_inside);

}
