/*
 * mkdtemp() fills in the X's to make a new folder, which the destructor removes with its content.
 */
#include "core/temporary_folder.h"

#include "core/error.h"

#include <cstdlib>

namespace vellamor
{

TemporaryFolder::TemporaryFolder()
{
    std::string name = (std::filesystem::temp_directory_path() / "vellamor-XXXXXX").string();
    if (!mkdtemp(name.data()))
        throw last_system_error("mkdtemp");
    folder = name;
}

TemporaryFolder::~TemporaryFolder()
{
    // With an error code remove_all() reports failures without throwing, which would end the
    // program in a destructor.
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
}

}
