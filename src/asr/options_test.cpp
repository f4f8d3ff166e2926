#include "asr/options.h"

#include <gtest/gtest.h>

namespace vellamor::asr
{

TEST(SpeechOptions, ThreadsAreKeptWithinReason)
{
    const std::pair<const char*, std::string> cases[] = {
        {"3", "3"},
        {"+3", "3"},
        {"0", "1"},
        {"-5", "1"},
        {"100", "64"},
        {"", "cannot parse integer from empty string"},
        {"+-5", "invalid digit found in string"},
        {"-", "invalid digit found in string"},
        {"4x", "invalid digit found in string"},
        {"99999999999", "number too large to fit in target type"},
        {"-99999999999", "number too small to fit in target type"},
    };
    const auto outcome = [](const char* threads) {
        const char* const arguments[] = {"serve", "--threads", "8", "--threads", threads};
        try {
            return std::to_string(read_options(arguments).threads);
        } catch (const std::runtime_error& failure) {
            return std::string(failure.what());
        }
    };
    for (const auto& [threads, expected] : cases)
        EXPECT_EQ(outcome(threads), expected);
}

}
