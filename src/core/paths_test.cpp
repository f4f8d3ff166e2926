#include "core/paths.h"

#include "core/error.h"
#include "core/files.h"
#include "core/temporary_folder.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include <thread>

namespace vellamor
{

TEST(DataPaths, StayWhereTheyAreWhenTheProgramIsStartedElsewhere)
{
    const TemporaryFolder folder;
    const DataPaths paths = DataPaths::create(std::filesystem::relative(folder.path()));
    EXPECT_TRUE(paths.projects_dir.is_absolute());
    EXPECT_TRUE(std::filesystem::equivalent(paths.root, folder.path()));
}

TEST(DataPaths, ANewFolderIsItsUsersOnly)
{
    const TemporaryFolder folder;
    const DataPaths paths = DataPaths::create(folder.path() / "app" / "data/");
    EXPECT_EQ(std::filesystem::status(paths.root).permissions(), std::filesystem::perms::owner_all);
}

TEST(NormalizePath, FollowsLinksAndKeepsWhatIsMissing)
{
    const TemporaryFolder folder;
    const auto root = std::filesystem::canonical(folder.path());
    std::filesystem::create_directories(root / "real" / "inner");
    std::filesystem::create_directory_symlink(root / "real" / "inner", root / "link");
    std::filesystem::create_symlink(root / "gone", root / "dangling");
    write_file_atomic(root / "file", "");

    const std::pair<std::string, std::string> accepted[] = {
        {"real", "real"},
        {"real/", "real"},
        {"real/./inner//new/file.mp4", "real/inner/new/file.mp4"},
        {"link/new/", "real/inner/new"},
        // The parent of where the link leads, not of where it lies.
        {"link/../new", "real/new"},
        {"a\\b", "a\\b"},
        {"file/x", "file/x"},
    };
    for (const auto& [given, expected] : accepted)
        EXPECT_EQ(normalize_path(root / given), root / expected) << given;
    EXPECT_EQ(normalize_path("/"), "/");

    for (const auto* refused : {"missing/../real", "real/missing/../../..", "dangling", "dangling/x"})
        EXPECT_THROW(normalize_path(root / refused), std::filesystem::filesystem_error) << refused;
    EXPECT_THROW(normalize_path("real"), AppError);
    EXPECT_THROW(normalize_path(""), AppError);
}

TEST(AuthorizedFolders, OnlyWhatLiesWithinThemIsAllowed)
{
    const TemporaryFolder folder;
    const auto root = std::filesystem::canonical(folder.path());
    for (const char* name : {"data", "data2", "chosen/inner"})
        std::filesystem::create_directories(root / name);
    std::filesystem::create_symlink(root / "data2", root / "data/link");
    std::filesystem::create_symlink(root / "chosen", root / "alias");

    AuthorizedFolders folders(root / "data");
    EXPECT_EQ(folders.add_authorized_root(root / "alias/"), root / "chosen");
    EXPECT_EQ(folders.add_authorized_root(root / "chosen"), root / "chosen");
    EXPECT_EQ(folders.allowed_roots().size(), 2);

    const std::pair<std::string, std::string> allowed[] = {
        {"data", "data"},
        {"data/./new//folder/", "data/new/folder"},
        {"alias/inner/new", "chosen/inner/new"},
    };
    for (const auto& [given, expected] : allowed)
        EXPECT_EQ(folders.authorize_path(root / given), root / expected);

    for (const auto* refused : {"data2/file", "data/link/file", "data/../data/file", "data/new/../file"}) {
        SCOPED_TRACE(refused);
        try {
            folders.authorize_path(root / refused);
            FAIL();
        } catch (const AppError& error) {
            EXPECT_EQ(error.code, ErrorCode::PERMISSION_DENIED);
        }
    }
}

TEST(AuthorizedFolders, ALinkThatIsPutInTheWayOpensNothingOutside)
{
    const TemporaryFolder folder;
    const auto root = std::filesystem::canonical(folder.path());
    write_file_atomic(root / "data" / "real" / "a", "mine");
    write_file_atomic(root / "outside" / "a", "secret");
    const AuthorizedFolders folders(root / "data");
    const auto place = root / "data" / "place";
    std::jthread attacker([&](const std::stop_token& stop) {
        for (int turn = 0; !stop.stop_requested(); ++turn) {
            std::filesystem::create_directory_symlink(root / (turn % 2 ? "outside" : "data/real"),
                                                      root / "next");
            std::filesystem::rename(root / "next", place);
        }
    });
    int opened = 0;
    for (int attempt = 0; attempt < 5'000; ++attempt) {
        char text[16] = {};
        try {
            folders.open(place / "a", O_RDONLY).read(text, sizeof text);
            ++opened;
            EXPECT_STREQ(text, "mine");
            folders.open(place / "new", O_WRONLY | O_CREAT);
        } catch (const std::exception&) {
        }
    }
    attacker.request_stop();
    EXPECT_GT(opened, 0);
    EXPECT_FALSE(std::filesystem::exists(root / "outside" / "new"));
}

}
