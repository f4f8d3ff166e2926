#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <vector>

namespace vellamor
{

// Every file below the folder. What lies behind a link belongs elsewhere; what can't be read is left out.
void each_file(const std::filesystem::path& folder,
               const std::function<void(const std::filesystem::path& file, std::int64_t bytes)>& use);

struct FolderUsage {
    std::int64_t bytes = 0;
    std::int64_t files = 0;
};

FolderUsage measure_folder(const std::filesystem::path& folder);

// Whether a link on the way from the base leads the folder to another place: somebody else's files may be
// there.
bool leads_elsewhere(const std::filesystem::path& folder, const std::filesystem::path& base);

// Deletes everything in the folder, which stays, and says what that was. Of a link only the link goes. Files
// that are made there meanwhile are not touched, and neither are those below the folders to keep.
FolderUsage empty_folder(const std::filesystem::path& folder,
                         const std::vector<std::filesystem::path>& kept = {});

}
