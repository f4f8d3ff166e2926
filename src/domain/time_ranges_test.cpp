#include "core/json.h"
#include "domain/time_ranges.h"

#include <gtest/gtest.h>

namespace vellamor::ranges
{

namespace
{

using Ranges = std::vector<TimeRange>;

TEST(TimeRanges, WhatOnlyTouchesDoesNotOverlap)
{
    EXPECT_EQ(to_json(clip({{0, 100}, {50, 150}, {120, 180}, {200, 300}}, {100, 200})),
              to_json(Ranges{{100, 150}, {120, 180}}));
    EXPECT_EQ(to_json(merge({{20, 30}, {5, 5}, {0, 10}, {10, 15}, {12, 13}, {9, 2}})),
              to_json(Ranges{{0, 15}, {20, 30}}));
    EXPECT_EQ(to_json(subtract({{0, 10}, {6, 7}, {8, 12}}, {5, 8})),
              to_json(Ranges{{0, 5}, {8, 10}, {8, 12}}));
    EXPECT_EQ(midpoint({0, 3}), 1);
    EXPECT_EQ(length({5, 1}), 0);
}

}

}
