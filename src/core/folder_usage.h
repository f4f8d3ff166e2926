#pragma once

#include <cstdint>
#include <filesystem>

namespace vellamor
{

struct FolderUsage {
    std::int64_t bytes = 0;
    std::int64_t files = 0;
};

// What lies behind a link belongs elsewhere and isn't counted; nor is what can't be read.
FolderUsage measure_folder(const std::filesystem::path& folder);

// Whether a link on the way from the base leads the folder to another place: somebody else's files may be
// there.
bool leads_elsewhere(const std::filesystem::path& folder, const std::filesystem::path& base);

// Deletes everything in the folder, which stays, and says what that was. Of a link only the link goes. Files
// that are made there meanwhile are not touched.
FolderUsage empty_folder(const std::filesystem::path& folder);

}
