#include "analysis/prompter/script_follower.h"

#include <gtest/gtest.h>

namespace vellamor::analysis
{

namespace
{

// "FOLLOW 3 0.5": what a step did, where it led, and how sure it was.
std::string told(const AlignStep& step)
{
    constexpr std::string_view NAMES[] = {"FOLLOW", "JUMP_BACK", "JUMP_FORWARD", "NO_MATCH", "IDLE"};
    return fmt::format("{} {} {:.3g}", entry_of(NAMES, step.kind), step.word_index, step.confidence);
}

// No two of them sound alike: the last syllable depends on all others.
std::string words(int from, int count)
{
    constexpr std::string_view SYLLABLES[] = {"ba", "ce", "di", "fo", "gu", "la", "me", "ni", "po", "ru"};
    std::string text;
    for (int word = from; word < from + count; ++word) {
        for (const int digit : {word / 100, word / 10, word, word / 100 + 3 * (word / 10 % 10) + 7 * word})
            text += SYLLABLES[digit % 10];
        text += ' ';
    }
    return text;
}

}

TEST(ScriptFollower, FindsWhatWasHeardNearThePlace)
{
    const std::string script =
        "El paciente — con ácido úrico alto — tiene hipertensión, y su casa ¿queda lejos?";

    struct Case {
        std::uint32_t from;
        std::string_view heard;
        std::string_view step;
    };

    const Case cases[] = {
        {0, "", "IDLE 0 0"},
        {0, "¡…! —", "IDLE 0 0"},
        {0, "el", "FOLLOW 1 1"},
        {1, "paciente", "NO_MATCH 1 1"},
        {0, "El pacientes", "FOLLOW 3 1"},
        {0, "el médico", "NO_MATCH 0 0.5"},
        {3, "con acido urico", "FOLLOW 6 1"},
        // Behind dashes, and with a word that isn't in the script.
        {6, "alto tiene hipertension digo", "FOLLOW 11 0.75"},
        {10, "su cosa queda lejos", "FOLLOW 15 0.75"},
        {99, "con ácido úrico", "JUMP_BACK 6 1"},
        {7, "úrico alto tiene", "FOLLOW 9 1"},
        {0, "nada de todo esto", "NO_MATCH 0 0"},
    };
    for (const Case& wanted : cases) {
        ScriptFollower follower(script);
        follower.seek_token(wanted.from);
        EXPECT_EQ(told(follower.align_words(wanted.heard, 2)), wanted.step)
            << wanted.from << " " << wanted.heard;
    }
    EXPECT_EQ(told(ScriptFollower("— ¿ ?").align_words("hola a todos", 2)), "IDLE 3 0");
}

TEST(ScriptFollower, FollowsJumpsWithinItsReach)
{
    ScriptFollower follower(words(0, 400));
    auto hear = [&, now = 0.0](int from, int count) mutable {
        return told(follower.align_words(words(from, count), now += 2));
    };
    EXPECT_EQ(hear(0, 5), "FOLLOW 5 1");
    // The window still holds what was heard before.
    EXPECT_EQ(hear(0, 10), "FOLLOW 10 1");
    // A sentence once more, and the last words once more.
    EXPECT_EQ(hear(2, 3), "JUMP_BACK 5 1");
    EXPECT_EQ(hear(1, 3), "FOLLOW 5 1");
    EXPECT_EQ(hear(60, 5), "JUMP_FORWARD 65 1");
    EXPECT_EQ(hear(160, 5), "NO_MATCH 65 0");
    follower.seek_token(155);
    EXPECT_EQ(hear(160, 5), "FOLLOW 165 1");
    follower.seek_token(390);
    EXPECT_EQ(hear(395, 5), "FOLLOW 400 1");
}

TEST(ScriptFollower, LearnsHowFastTheSpeakerReads)
{
    ScriptFollower follower(words(0, 400));
    EXPECT_EQ(follower.token_after(2), 5);
    for (int second = 0; second <= 20; second += 2)
        follower.align_words(words(second * 4, 8), second);
    EXPECT_NEAR(follower.token_after(10) - follower.token_after(0), 40, 1);
    // Never faster than anybody speaks.
    for (int step = 1; step <= 5; ++step)
        follower.align_words(words(88 + step * 10, 10), 20 + step * 0.5);
    EXPECT_EQ(follower.token_after(10) - follower.token_after(0), 50);
}

}
