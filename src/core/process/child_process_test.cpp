#include "core/process/child_process.h"

#include "core/error.h"
#include "core/temporary_folder.h"

#include <gtest/gtest.h>

#include <csignal>

namespace vellamor
{

namespace
{

using namespace std::chrono_literals;

ChildProcess::Options shell(const std::string& script)
{
    return {.program = "/bin/sh", .arguments = {"-c", script}, .gives_output = true};
}

std::vector<std::string> lines_of(ChildProcess& child)
{
    std::vector<std::string> lines;
    while (const auto line = child.read_line())
        lines.push_back(*line);
    return lines;
}

bool is_alive(pid_t process)
{
    // A zombie that nobody has waited for yet still takes signals, so ask what state it is in.
    const std::filesystem::path status = "/proc/" + std::to_string(process) + "/stat";
    if (!std::filesystem::exists(status))
        return false;
    const std::string text = read_file(status);
    return text.find(") Z") == std::string::npos;
}

}

TEST(ChildProcess, GetsExactlyWhatItIsGiven)
{
    const TemporaryFolder folder;
    auto options = shell("printf '%s\\n' \"$0\" \"$(pwd -P)\" \"$NAME\"; cat; echo wrong >&2; exit 3");
    options.arguments.push_back("a b; exit 9");
    options.folder = folder.path();
    options.environment = {{"NAME", "first"}, {"NAME", "ñ"}};
    options.takes_input = true;
    ChildProcess child(options);
    child.write("last\r\nrest");
    child.close_input();
    const std::vector<std::string> expected = {"a b; exit 9", std::filesystem::canonical(folder.path()), "ñ",
                                               "last", "rest"};
    EXPECT_EQ(lines_of(child), expected);
    EXPECT_TRUE(child.output_has_ended());
    EXPECT_EQ(child.wait(), 3);
    EXPECT_EQ(child.error_output(), "wrong\n");
}

TEST(ChildProcess, SaysWhyItCannotStart)
{
    try {
        ChildProcess({.program = "/no/such program", .arguments = {}});
        FAIL();
    } catch (const AppError& error) {
        EXPECT_EQ(error.code, ErrorCode::EXTERNAL_TOOL);
        EXPECT_EQ(error.detail, "/no/such program: No such file or directory (os error 2)");
    }
}

TEST(ChildProcess, BrokenAndEndlessTextNeitherHangsNorFillsTheMemory)
{
    auto options = shell("printf '\\303(\\n' ; for i in 1 2 3; do head -c 90000 /dev/zero | tr '\\0' '\\261' "
                         ">&2; echo >&2; done; "
                         "echo é$i >&2");
    ChildProcess child(options);
    EXPECT_EQ(lines_of(child), std::vector<std::string>{"\uFFFD("});
    EXPECT_EQ(child.wait(), 0);
    const std::string errors = child.error_output();
    EXPECT_LE(errors.size(), 8192);
    EXPECT_GE(errors.size(), 8190);
    EXPECT_TRUE(errors.starts_with("\uFFFD"));
    EXPECT_TRUE(errors.ends_with("\né3\n"));
}

TEST(ChildProcess, LinesAreWholeOrAFailure)
{
    auto options = shell("echo 12345; echo 123456");
    options.longest_line = 5;
    ChildProcess child(options);
    EXPECT_EQ(child.read_line(), "12345");
    EXPECT_THROW(child.read_line(), AppError);
}

TEST(ChildProcess, ATimeLimitHoldsForWhoNeverFallsSilent)
{
    for (const char* noise : {"while :; do echo a; done", "cat /dev/zero"}) {
        const auto start = std::chrono::steady_clock::now();
        ChildProcess child(shell(noise));
        while (child.read_line({}, start + 50ms) && std::chrono::steady_clock::now() < start + 10s) {
        }
        EXPECT_LT(std::chrono::steady_clock::now(), start + 10s) << noise;
    }
}

TEST(ChildProcess, SilenceEndsWhenTheTimeIsUpOrAStopIsAskedFor)
{
    ChildProcess child(shell("sleep 100"));
    EXPECT_EQ(child.read_line({}, std::chrono::steady_clock::now() + 10ms), std::nullopt);
    EXPECT_FALSE(child.output_has_ended());
    EXPECT_EQ(child.wait({}, std::chrono::steady_clock::now()), std::nullopt);

    std::stop_source stop;
    const std::jthread user([&] {
        std::this_thread::sleep_for(20ms);
        stop.request_stop();
    });
    EXPECT_THROW(child.read_line(stop.get_token()), AppError);
    EXPECT_THROW(child.wait(stop.get_token()), AppError);
}

TEST(ChildProcess, TakesWhatItStartedWithIt)
{
    // The grandchild holds the output open, which must not keep anybody waiting.
    std::optional<ChildProcess> child(shell("sleep 100 & echo $!"));
    const pid_t grandchild = std::stoi(child->read_line().value());
    EXPECT_TRUE(is_alive(grandchild));
    EXPECT_EQ(child->read_line(), std::nullopt);
    child.reset();
    while (is_alive(grandchild))
        std::this_thread::sleep_for(1ms);
}

TEST(ChildProcess, IsAskedToFinishBeforeItIsForced)
{
    auto options = shell("read order; echo $order; exit 4");
    options.takes_input = true;
    ChildProcess polite(options);
    EXPECT_TRUE(polite.finish(60s, "q\n"));
    EXPECT_EQ(lines_of(polite), std::vector<std::string>{"q"});
    EXPECT_EQ(polite.wait(), 4);
    EXPECT_FALSE(polite.write("more"));
    EXPECT_TRUE(polite.finish(60s, "q\n"));

    options.arguments[1] = "sleep 100";
    ChildProcess deaf(options);
    EXPECT_FALSE(deaf.finish(10ms, "q"));
    EXPECT_EQ(deaf.wait(), -SIGKILL);

    std::stop_source stop;
    stop.request_stop();
    ChildProcess unwanted(options);
    EXPECT_FALSE(unwanted.finish(60s, {}, stop.get_token()));

    ChildProcess other(options);
    const std::jthread anybody([&] { other.kill(); });
    EXPECT_EQ(other.wait(), -SIGKILL);
}

TEST(ChildProcess, EndsWithTheProgramThatStartedIt)
{
    // The program that dies is this one, started once more.
    const char* const role = "VELLAMOR_TEST_DIES_BESIDE_ITS_CHILD";
    if (std::getenv(role)) {
        // A script that starts the real one.
        ChildProcess child(shell("sleep 100 & echo $!; wait"));
        std::cout << "\nchild " << child.read_line().value() << std::endl;
        raise(SIGKILL);
    }
    ChildProcess program({.program = "/proc/self/exe",
                          .arguments = {"--gtest_filter=ChildProcess.EndsWithTheProgramThatStartedIt"},
                          .environment = {{role, "1"}},
                          .gives_output = true});
    pid_t grandchild = 0;
    while (const auto line = program.read_line())
        if (line->starts_with("child "))
            grandchild = std::stoi(line->substr(6));
    EXPECT_EQ(program.wait(), -SIGKILL);
    ASSERT_GT(grandchild, 0);
    while (is_alive(grandchild))
        std::this_thread::sleep_for(1ms);
}

}
