#include "page/page.h"

#include <gtest/gtest.h>

namespace vellamor::page
{

TEST(Page, UnknownPathsOpenThePageItself)
{
    const PageFile index = page_file("/index.html");
    EXPECT_EQ(index.content_type, "text/html; charset=utf-8");
    EXPECT_NE(index.contents.find("<div id=\"root\">"), std::string::npos);
    EXPECT_EQ(page_file("/montaje").contents, index.contents);

    const std::size_t script = index.contents.find("/assets/index");
    ASSERT_NE(script, std::string::npos);
    const auto path = index.contents.substr(script, index.contents.find('"', script) - script);
    EXPECT_EQ(page_file(path).content_type, "text/javascript; charset=utf-8");
}

}
