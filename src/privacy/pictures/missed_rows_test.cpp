/*
 * Checks missed_rows with small lists whose rows are 0.2 wide and 0.02 high. The tests ask whether
 * a point of the picture is covered at a moment, and not how many bands there are or in what
 * order.
 */
#include "privacy/pictures/missed_rows.h"

#include <gtest/gtest.h>

namespace vellamor::privacy
{

namespace
{

constexpr TimeRange WHOLE = {0, 10'000};

timeline::SeenPath row(double x, double y, const TimeRange& time = WHOLE, double moved = 0)
{
    return {"screen", time, {{time.start_ns, {x, y, 0.2, 0.02}}, {time.end_ns, {x, y + moved, 0.2, 0.02}}}};
}

bool is_hidden(const std::vector<MissedRow>& missed, double x, double y, std::int64_t at_ns)
{
    return std::ranges::any_of(missed, [&](const MissedRow& row) {
        const auto& [start, end] = row.path.range;
        const NormRect rect = rect_at(row.path, at_ns);
        return start <= at_ns && at_ns < end && rect.x <= x && x < rect.x + rect.w && rect.y <= y &&
               y < rect.y + rect.h;
    });
}

}

TEST(MissedRows, LieBetweenTheRowsOfAListAndAtItsEnds)
{
    // The pitch is 0.04, so the bands reach from 0.16 to 0.20, from 0.30 to 0.36 and from 0.38 to
    // 0.42.
    const auto missed = missed_rows({row(0.1, 0.2), row(0.1, 0.24), row(0.1, 0.28), row(0.1, 0.36)});
    for (const double y : {0.17, 0.33, 0.41})
        EXPECT_TRUE(is_hidden(missed, 0.15, y, 5000)) << y;
    for (const double y : {0.14, 0.21, 0.25, 0.45})
        EXPECT_FALSE(is_hidden(missed, 0.15, y, 5000)) << y;
    EXPECT_FALSE(is_hidden(missed, 0.5, 0.33, 5000));
}

TEST(MissedRows, StayWithinThePicture)
{
    // The band above would end at 0 and have no height, so it must be gone from the result.
    for (const auto& [beside, path] : missed_rows({row(0.1, 0), row(0.1, 0.04), row(0.1, 0.08)}))
        EXPECT_GT(path.points.front().rect.h, 0);
}

TEST(MissedRows, GoWithAListThatScrolls)
{
    constexpr double UP = -0.1;
    // The band below the last row reaches from 0.50 to 0.54 at first and from about 0.40 to 0.44
    // at the end.
    const auto missed =
        missed_rows({row(0.1, 0.4, WHOLE, UP), row(0.1, 0.44, WHOLE, UP), row(0.1, 0.48, WHOLE, UP)});
    EXPECT_TRUE(is_hidden(missed, 0.15, 0.53, 0));
    EXPECT_TRUE(is_hidden(missed, 0.15, 0.43, 9990));
    EXPECT_FALSE(is_hidden(missed, 0.15, 0.53, 9990));
}

TEST(MissedRows, AreNoneWhereNoListIs)
{
    // Two lines of a form, and data that stand anywhere or at other times.
    EXPECT_TRUE(missed_rows({row(0.1, 0.2), row(0.1, 0.24)}).empty());
    // Three columns with one row each.
    EXPECT_TRUE(missed_rows({row(0.1, 0.2), row(0.3, 0.24), row(0.5, 0.28)}).empty());
    // The pitch is 0.4, while five times the height is only 0.1.
    EXPECT_TRUE(missed_rows({row(0.1, 0.1), row(0.1, 0.5), row(0.1, 0.9)}).empty());
    // Ranges that merely touch share no stretch, so there is one row at a time.
    EXPECT_TRUE(
        missed_rows({row(0.1, 0.2, {0, 10}), row(0.1, 0.24, {10, 20}), row(0.1, 0.28, {20, 30})}).empty());
}

}
