#include "core/context.h"
#include "core/hash.h"
#include "core/settings.h"
#include "core/temporary_folder.h"
#include "core/test_server.h"

#include <gtest/gtest.h>
#include <spdlog/sinks/ostream_sink.h>
#include <spdlog/spdlog.h>

namespace vellamor
{

namespace
{

using namespace std::chrono_literals;
using enum EgressCategory;

class EgressTest : public testing::Test
{
protected:
    static AppError failure_of(const std::function<void()>& call)
    {
        try {
            call();
        } catch (const AppError& error) {
            return error;
        }
        return {};
    }

    // "ALLOWED GET 127.0.0.1/path 200", newest first.
    std::vector<std::string> log() const
    {
        std::vector<std::string> lines;
        for (const auto& entry : context.egress.recent_log(10))
            lines.push_back(fmt::format("{} {} {}{} {}", to_text(entry.verdict), entry.method, entry.host,
                                        entry.path, entry.status.value_or(0)));
        return lines;
    }

    TemporaryFolder folder;
    AppContext context{
        {.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>(), .allow_loopback = true}};
    EgressGate& gate = context.egress;
};

using Lines = std::vector<std::string>;

}

TEST_F(EgressTest, WhatFailsForAMomentIsAskedForAgain)
{
    const TestServer server(
        {{.status = 503}, {.status = 503}, {.headers = {{"ETag", "\"a\""}}, .body = "{\"a\":1}"}});
    const auto response = gate.send({.category = BIBLIOGRAPHY,
                                     .origin = "evidence.pubmed",
                                     .url = server.url("/find?api_key=k"),
                                     .headers = {{"accept", "application/json"}}});
    EXPECT_EQ(response.status, 200);
    EXPECT_EQ(response.header("etag"), "\"a\"");
    EXPECT_EQ(response.json(), Json({{"a", 1}}));

    const auto requests = server.requests();
    ASSERT_EQ(requests.size(), 3);
    EXPECT_GE(requests[1].arrived - requests[0].arrived, 500ms);
    EXPECT_GE(requests[2].arrived - requests[1].arrived, 1s);
    EXPECT_EQ(requests[2].target, "/find?api_key=k");
    EXPECT_EQ(requests[2].headers.at("accept"), "application/json");
    EXPECT_EQ(requests[2].headers.at("user-agent"), "Vellamor/1.0.0 (aplicacion de escritorio)");
    EXPECT_EQ(log(), Lines{"ALLOWED GET 127.0.0.1/find 200"});
}

}
