#include "core/base64.h"

#include "core/error.h"

#include <gtest/gtest.h>

namespace vellamor
{

TEST(Base64, OnlyTheExactFormIsRead)
{
    EXPECT_EQ(decode_content(" SG9sYQ==\n"), "Hola");
    EXPECT_EQ(decode_content("AP+/"), std::string("\x00\xFF\xBF", 3));
    EXPECT_EQ(decode_content(" "), "");
    for (const std::string_view bad :
         {"SG9sYQ", "SG9s\nYQ==", "AP-_", "SG9sYR==", "S===", "====", "SG=sYQ=="})
        EXPECT_THROW(decode_content(bad), AppError) << bad;
}

}
