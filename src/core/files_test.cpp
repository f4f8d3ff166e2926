#include "core/files.h"

#include "core/error.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/taken_name.h"
#include "core/temporary_folder.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include <set>
#include <thread>

namespace vellamor
{

TEST(Files, ReadersNeverSeeHalfAFile)
{
    const TemporaryFolder folder;
    const auto path = folder.path() / "a" / "b" / "ñ.json";
    const std::string contents[] = {std::string(300'000, 'a'), std::string(200'000, 'b')};
    write_file_atomic(path, contents[0]);
    {
        std::vector<std::jthread> writers;
        for (int index = 0; index < 8; ++index)
            writers.emplace_back([&, index] {
                for (int round = 0; round < 5; ++round)
                    write_file_atomic(path, contents[index % 2]);
            });
        for (int round = 0; round < 50; ++round) {
            const std::string read = read_file(path);
            EXPECT_TRUE(read == contents[0] || read == contents[1]);
        }
    }
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(path.parent_path()), {}), 1);
}

TEST(Files, FailedWriteLeavesTheTargetAlone)
{
    const TemporaryFolder folder;
    std::filesystem::create_directories(folder.path() / "target" / "full");
    EXPECT_THROW(write_file_atomic(folder.path() / "target", "x"), std::filesystem::filesystem_error);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1);
    EXPECT_THROW(write_file_atomic("/", "x"), AppError);
}

TEST(Files, NewFileReplacesNoneAndKeepsItsEnding)
{
    const TemporaryFolder folder;
    const std::string longest(300, 'a');
    for (const std::string_view stem : {std::string_view("Guion"), std::string_view(longest)}) {
        const auto first = write_new_file(folder.path(), stem, ".md", "uno");
        const auto second = write_new_file(folder.path(), stem, ".md", "dos");
        EXPECT_EQ(read_file(first), "uno");
        EXPECT_EQ(read_file(second), "dos");
        EXPECT_TRUE(second.string().ends_with(" (2).md"));
        EXPECT_LE(second.filename().string().size(), 255);
    }
}

TEST(Files, ANameIsTakenWithAllItsEndingsUntilItsOwnerGoes)
{
    const TemporaryFolder folder;
    const std::string title(300, 'a');
    const auto take = [&](std::string_view wanted) {
        return std::make_unique<TakenName>(folder.path(), wanted, " [9x16]",
                                           std::vector<std::string_view>{".mp4", ".srt"});
    };
    write_file_atomic(folder.path() / "Tos [9x16].srt", "a mano");
    const auto first = take("Tos");
    EXPECT_EQ(first->file(".mp4").filename(), "Tos [9x16] (2).mp4");
    auto second = take("Tos");
    EXPECT_EQ(second->file(".mp4").filename(), "Tos [9x16] (3).mp4");
    second.reset();
    EXPECT_EQ(take("Tos")->file(".mp4").filename(), "Tos [9x16] (3).mp4");
    const auto longest = take(title);
    EXPECT_TRUE(longest->file(".mp4").string().ends_with("a [9x16].mp4"));
    write_file_atomic(longest->hidden_file(".mp4"), "x");
    EXPECT_TRUE(put_in_place_if_free(longest->hidden_file(".mp4"), longest->file(".mp4")));
}

TEST(Hash, FileAndTextHaveTheSameDigest)
{
    const TemporaryFolder folder;
    const std::string text((1 << 20) + 1, 'x');
    write_file_atomic(folder.path() / "x", text);
    EXPECT_EQ(sha256_file(FileHandle(folder.path() / "x", O_RDONLY)), sha256(text));
    EXPECT_EQ(sha256(""), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
}

TEST(Id, IdsOfOneRunSortInTheOrderOfTheirMaking)
{
    std::vector<std::string> ids;
    for (int index = 0; index < 20'000; ++index)
        ids.push_back(new_id());
    EXPECT_TRUE(std::ranges::is_sorted(ids));
    EXPECT_EQ(std::set(ids.begin(), ids.end()).size(), ids.size());
    EXPECT_EQ(ids[0].size(), 36);
    EXPECT_EQ(ids[0][14], '7');
    EXPECT_NE(std::string("89ab").find(ids[0][19]), std::string::npos);
}

TEST(Id, OnlyPlainIdsBecomePartOfAPath)
{
    EXPECT_EQ(as_path_part("Ab-3_z"), "Ab-3_z");
    for (const char* id : {"", "..", "a/b", "a.b", "ñ", "a b"})
        EXPECT_THROW(as_path_part(id), AppError) << id;
}

}
