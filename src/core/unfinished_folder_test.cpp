#include "core/unfinished_folder.h"

#include "core/context_fixture.h"
#include "core/settings.h"

namespace vellamor
{

namespace
{

using UnfinishedFolderTest = ContextFixture;

std::vector<std::string> remembered(AppContext& context)
{
    return settings::get_or_default<std::vector<std::string>>(context, std::string(UNFINISHED_FOLDERS), {});
}

}

TEST_F(UnfinishedFolderTest, GoesUnlessItIsKept)
{
    const auto path = folder.path() / "Charla x";
    {
        const UnfinishedFolder unfinished(context, path);
        write_file_atomic(path / "film.mp4", "half a film");
        EXPECT_EQ(remembered(context), std::vector{path.string()});
    }
    EXPECT_FALSE(std::filesystem::exists(path));
    {
        UnfinishedFolder finished(context, path);
        write_file_atomic(path / "film.mp4", "a film");
        context.database.write([&](Transaction& transaction) { finished.keep(transaction); });
    }
    EXPECT_TRUE(std::filesystem::exists(path));
    EXPECT_TRUE(remembered(context).empty());
}

TEST_F(UnfinishedFolderTest, WhatAKillLeftBehindGoesWithTheNextStart)
{
    const TemporaryFolder disk;
    const auto left = folder.path() / "Charla x";
    const auto copy = disk.path() / ".copia";
    write_file_atomic(left / "media" / "film.mp4", "half a film");
    const std::vector<std::string> elsewhere = {"/not/plugged/in/Charla y", copy};
    settings::set(context.database, std::string(UNFINISHED_FOLDERS),
                  std::vector<std::string>{left, folder.path() / "gone", elsewhere[0], elsewhere[1]});
    remove_unfinished_folders(context);
    EXPECT_FALSE(std::filesystem::exists(left));
    EXPECT_EQ(remembered(context), elsewhere);
    // The stick is back, where its folder had been all the time.
    write_file_atomic(copy / "vellamor.sqlite", "patients");
    {
        const UnfinishedFolder another(context, folder.path() / "z");
        remove_unfinished_folders(context);
        EXPECT_TRUE(std::filesystem::exists(copy));
    }
    remove_unfinished_folders(context);
    EXPECT_FALSE(std::filesystem::exists(copy));
    EXPECT_EQ(remembered(context), std::vector{elsewhere[0]});
}

TEST_F(UnfinishedFolderTest, OneThatHasVanishedWithItsDiskIsRemembered)
{
    const auto stick = folder.path() / "stick";
    std::filesystem::create_directory(stick);
    {
        const UnfinishedFolder copy(context, stick / ".copia");
        std::filesystem::remove_all(stick);
    }
    EXPECT_EQ(remembered(context).size(), 1);
}

}
