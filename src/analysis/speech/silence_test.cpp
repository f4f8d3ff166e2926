#include "analysis/speech/silence.h"

#include <gtest/gtest.h>

#include <cmath>

namespace vellamor::analysis
{

namespace
{

constexpr std::int64_t SECOND = 1'000'000'000;

// Every second is a letter: "a" for somebody who speaks, "." for the noise of a room at -45 dB, and a space
// for nothing at all.
Sound sound_of(std::string_view seconds)
{
    Sound sound{.samples = {}, .sample_rate = 16000};
    std::uint32_t random = 1;
    for (const char second : seconds)
        for (int index = 0; index < 16000; ++index) {
            random = random * 1664525 + 1013904223;
            const float noise = static_cast<float>(random >> 8) / (1 << 23) - 1;
            sound.samples.push_back(second == 'a'   ? 0.5F * std::sin(static_cast<float>(index) / 8)
                                    : second == '.' ? 0.01F * noise
                                                    : 0);
        }
    return sound;
}

std::string silences_of(std::string_view seconds, const std::vector<TimeRange>& recorded = {})
{
    const Sound sound = sound_of(seconds);
    std::string found;
    for (const TimeRange& silence :
         silences_between(find_loud_parts(sound, recorded), duration_ms(sound), 900))
        found += fmt::format("{}-{} ", std::lround(static_cast<double>(silence.start_ns) / SECOND),
                             std::lround(static_cast<double>(silence.end_ns) / SECOND));
    return found;
}

}

TEST(Silence, IsWhatLiesBetweenLoudParts)
{
    EXPECT_EQ(silences_of("aa..a"), "2-4 ");
    EXPECT_EQ(silences_of(" a  a "), "0-1 2-4 5-6 ");
    EXPECT_EQ(silences_of("   "), "0-3 ");
    EXPECT_EQ(silences_of(""), "");
}

TEST(Silence, IsFoundHoweverLongTheRecordingPaused)
{
    EXPECT_EQ(silences_of("a..a        a..a", {{0, 4 * SECOND}, {12 * SECOND, 16 * SECOND}}),
              "1-3 4-12 13-15 ");
}

}
