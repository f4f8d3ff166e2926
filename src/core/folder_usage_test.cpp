#include "core/folder_usage.h"

#include "core/files.h"
#include "core/temporary_folder.h"

#include <gtest/gtest.h>

namespace vellamor
{

TEST(FolderUsage, WhatLinksLeadToIsNeitherCountedNorDeleted)
{
    const TemporaryFolder temporary;
    const std::filesystem::path folder = temporary.path() / "cache";
    const std::filesystem::path other = temporary.path() / "other";
    write_file_atomic(folder / "a" / "b" / "1", "123");
    write_file_atomic(folder / "2", "45");
    write_file_atomic(other / "3", "678901");
    std::filesystem::create_directory_symlink(other, folder / "a" / "link");
    std::filesystem::create_symlink(other / "3", folder / "file link");

    EXPECT_EQ(measure_folder(folder).bytes, 5);
    const FolderUsage emptied = empty_folder(folder);
    EXPECT_EQ(emptied.bytes, 5);
    EXPECT_EQ(emptied.files, 2);
    EXPECT_TRUE(std::filesystem::is_empty(folder));
    EXPECT_EQ(read_file(other / "3"), "678901");
    EXPECT_EQ(measure_folder(temporary.path() / "missing").files, 0);
}

TEST(FolderUsage, LinkOnTheWayToAFolderIsNoticed)
{
    const TemporaryFolder temporary;
    const std::filesystem::path data = temporary.path() / "data";
    std::filesystem::create_directories(temporary.path() / "disk" / "cache" / "inner");
    std::filesystem::create_directory_symlink(temporary.path() / "disk", data);
    // Where the base itself lies is the user's choice.
    EXPECT_FALSE(leads_elsewhere(data / "cache" / "inner", data));
    std::filesystem::rename(data / "cache", data / "moved");
    std::filesystem::create_directory_symlink(data / "moved", data / "cache");
    EXPECT_TRUE(leads_elsewhere(data / "cache" / "inner", data));
}

}
