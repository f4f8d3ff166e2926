#include "core/process/tools.h"

#include "core/json.h"
#include "core/process/ffmpeg.h"
#include "core/temporary_folder.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace vellamor
{

namespace
{

// Sets a variable for as long as it lives.
class Variable
{
public:
    Variable(std::string name, const std::string& value) : name(std::move(name))
    {
        if (const char* set = std::getenv(this->name.c_str()))
            old = set;
        setenv(this->name.c_str(), value.c_str(), 1);
    }

    ~Variable()
    {
        if (old)
            setenv(name.c_str(), old->c_str(), 1);
        else
            unsetenv(name.c_str());
    }

private:
    std::string name;
    std::optional<std::string> old;
};

class ToolTest : public testing::Test
{
protected:
    std::string script(const std::string& name, const std::string& body)
    {
        const auto path = folder.path() / name;
        write_file_atomic(path, "#!/bin/sh\n" + body);
        std::filesystem::permissions(path, std::filesystem::perms::owner_all);
        return path;
    }

    AppError failure_of_ffmpeg(const std::string& body)
    {
        const Variable chosen("VELLAMOR_FFMPEG", script("failing", body));
        try {
            run_ffmpeg({.arguments = {}});
        } catch (const AppError& error) {
            return error;
        }
        return AppError::internal("no failure");
    }

    TemporaryFolder folder;
};

}

TEST_F(ToolTest, IsTheChosenOneOrOneOnTheSearchPath)
{
    const std::string tool = script("odd-tool", "");
    const std::string chosen = script("chosen", "");
    EXPECT_EQ(find_tool("odd-tool"), std::nullopt);

    const Variable path("PATH", "/no/such:" + folder.path().string());
    EXPECT_EQ(find_tool("odd-tool"), tool);
    {
        const Variable override("VELLAMOR_ODD_TOOL", chosen);
        EXPECT_EQ(find_tool("odd-tool"), chosen);
    }
    const Variable no_file("VELLAMOR_ODD_TOOL", folder.path());
    EXPECT_EQ(find_tool("odd-tool"), tool);

    // An empty entry is not the current folder.
    const auto working_folder = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    const Variable open_path("PATH", ":/no/such:");
    EXPECT_EQ(find_tool("odd-tool"), std::nullopt);
    std::filesystem::current_path(working_folder);
}

TEST_F(ToolTest, RunsToItsEndOrItsTimeLimit)
{
    const std::string tool = script("tool", "printf 'a\\377'; echo b >&2; exit 3");
    const ToolOutput run = run_tool({.program = tool});
    EXPECT_EQ(run.output, "a\377");
    EXPECT_EQ(run.errors, "b\n");
    EXPECT_EQ(run.exit_code, 3);

    try {
        run_tool({.program = "/bin/sleep", .arguments = {"100"}},
                 {.time_limit = std::chrono::milliseconds(10)});
        FAIL();
    } catch (const AppError& error) {
        EXPECT_EQ(error.code, ErrorCode::TIMEOUT);
    }
}

TEST_F(ToolTest, FailureTellsTheLastLineAndAFullDisk)
{
    const AppError plain = failure_of_ffmpeg("printf 'first\\n last \\n \\n' >&2; exit 1");
    EXPECT_EQ(plain.code, ErrorCode::EXTERNAL_TOOL);
    EXPECT_EQ(plain.message, "FFmpeg ha terminado con error.");
    EXPECT_EQ(plain.detail, "código 1:  last ");
    EXPECT_FALSE(plain.recovery);

    const AppError full = failure_of_ffmpeg("printf 'x: No space left on device\\nend' >&2; exit 0");
    EXPECT_EQ(full.code, ErrorCode::DISK_FULL);
    EXPECT_EQ(full.detail, "código 0: end");
    EXPECT_TRUE(full.recovery);
}

TEST_F(ToolTest, FfmpegTellsHowFarItIs)
{
    const std::string lines = "out_time_us=1500000\nout_time=00:00:01\nout_time_us=N/A\n out_time_us=9\n"
                              "out_time_ms=1000000\nout_time_us=9000000\n";
    const Variable chosen("VELLAMOR_FFMPEG", script("telling", "printf '" + lines + "'"));
    std::vector<std::pair<std::optional<double>, std::string>> told;
    const JobHandle job({}, "id", [&](std::optional<double> fraction, const std::string& step) {
        told.emplace_back(fraction, step);
    });

    run_ffmpeg({.arguments = {}, .total_ms = 3000, .job = job.stretch(0.2, 0.6, "Codificando")});
    ASSERT_EQ(told.size(), 3);
    EXPECT_DOUBLE_EQ(told[0].first.value(), 0.4);
    EXPECT_EQ(told[1], told[0]);
    EXPECT_DOUBLE_EQ(told[2].first.value(), 0.2 + 0.4 * 0.999);
    EXPECT_EQ(told[2].second, "Codificando");

    told.clear();
    run_ffmpeg({.arguments = {}, .job = job});
    ASSERT_EQ(told.size(), 3);
    EXPECT_EQ(told[0].first, std::nullopt);
}

TEST_F(ToolTest, CancelledJobEndsItsSilentTool)
{
    std::stop_source stop;
    const Variable chosen("VELLAMOR_FFMPEG", script("silent", "echo out_time_us=1; exec sleep 100"));
    const JobHandle job(stop.get_token(), "id", [&](auto, auto) { stop.request_stop(); });
    const auto start = std::chrono::steady_clock::now();
    try {
        run_ffmpeg({.arguments = {}, .job = job});
        FAIL();
    } catch (const AppError& error) {
        EXPECT_EQ(error.code, ErrorCode::CANCELLED);
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(50));
}

TEST_F(ToolTest, MediaIsWrittenAndProbed)
{
    const auto file = folder.path() / "tono 'é'.wav";
    run_ffmpeg({.arguments = {"-f", "lavfi", "-i", "sine=duration=0.5", file}});
    const Json report = ffprobe_json(file);
    EXPECT_EQ(report.at("format").at("duration").as_string(), "0.500000");
    EXPECT_TRUE(ffmpeg_version().value().starts_with("ffmpeg version"));

    const Variable missing("PATH", "/no/such");
    EXPECT_EQ(ffmpeg_version(), std::nullopt);
}

}
