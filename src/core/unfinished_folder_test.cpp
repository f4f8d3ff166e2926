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
    const auto left = folder.path() / "Charla x";
    write_file_atomic(left / "media" / "film.mp4", "half a film");
    const std::string elsewhere = "/not/plugged/in/Charla y";
    settings::set(context.database, std::string(UNFINISHED_FOLDERS), std::vector{left.string(), elsewhere});
    remove_unfinished_folders(context.database);
    EXPECT_FALSE(std::filesystem::exists(left));
    EXPECT_EQ(remembered(context), std::vector{elsewhere});
}

}
