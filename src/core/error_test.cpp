#include "core/error.h"

#include "core/json.h"

#include <gtest/gtest.h>

#include <system_error>

namespace vellamor
{

TEST(AppError, IsReadBackFromItsJson)
{
    const auto error =
        from_json<AppError>(R"({"message":"m","code":"DISK_FULL","detail":null,"recovery":"r","more":1})");
    EXPECT_EQ(to_json(error), R"({"code":"DISK_FULL","message":"m","recovery":"r","retryable":false})");
    EXPECT_EQ(error.text(), "DiskFull: m");
}

TEST(AppError, FailuresOfTheSystemGetTheTextOfTheirKind)
{
    const std::pair<std::errc, ErrorCode> cases[] = {
        {std::errc::no_such_file_or_directory, ErrorCode::NOT_FOUND},
        {std::errc::permission_denied, ErrorCode::PERMISSION_DENIED},
        {std::errc::no_space_on_device, ErrorCode::DISK_FULL},
        {std::errc::file_exists, ErrorCode::IO},
    };
    for (const auto& [failure, code] : cases) {
        const AppError error =
            to_app_error(std::filesystem::filesystem_error("open", std::make_error_code(failure)));
        EXPECT_EQ(error.code, code);
        EXPECT_TRUE(error.detail);
        EXPECT_EQ(error.recovery.has_value(),
                  code == ErrorCode::PERMISSION_DENIED || code == ErrorCode::DISK_FULL);
    }
}

}
