#include "core/logging.h"

#include <gtest/gtest.h>
#include <spdlog/spdlog.h>

namespace vellamor
{

TEST(Logging, SaysAsMuchAsIsAskedFor)
{
    using enum spdlog::level::level_enum;
    const std::pair<const char*, spdlog::level::level_enum> cases[] = {
        {"", info},   {"debug", debug},          {" WARN", warn},
        {"off", off}, {"trace,net=warn", trace}, {"mucho", info},
    };
    for (const auto& [filter, level] : cases) {
        setenv("VELLAMOR_LOG", filter, 1);
        start_logging(stderr);
        EXPECT_EQ(spdlog::get_level(), level) << filter;
    }
}

}
