#include "analysis/speech/scratch_file.h"

#include "core/id.h"

namespace vellamor::analysis
{

namespace
{

std::filesystem::path folder_of(const AppContext& context)
{
    return context.paths.cache_dir / "analysis" / "temporal";
}

}

ScratchFile::ScratchFile(const AppContext& context, std::string_view ending)
    : path(folder_of(context) / fmt::format("{}.{}", new_id(), ending))
{
    std::filesystem::create_directories(path.parent_path());
}

ScratchFile::~ScratchFile()
{
    std::error_code ignored;
    std::filesystem::remove(path, ignored);
}

void remove_scratch_files(const AppContext& context)
{
    std::error_code ignored;
    std::filesystem::remove_all(folder_of(context), ignored);
}

}
