#include "core/time.h"

#include <gtest/gtest.h>

namespace vellamor
{

TEST(Time, StampHasOnlyTheFractionDigitsItNeeds)
{
    using namespace std::chrono;
    const sys_time<nanoseconds> noon = sys_days(2026y / March / 1) + 12h;
    EXPECT_EQ(to_rfc3339(noon), "2026-03-01T12:00:00Z");
    EXPECT_EQ(to_rfc3339(noon + 120ms), "2026-03-01T12:00:00.12Z");
    EXPECT_EQ(to_rfc3339(noon + 1ns), "2026-03-01T12:00:00.000000001Z");
    EXPECT_EQ(to_rfc3339(sys_time<nanoseconds>(-1500ms)), "1969-12-31T23:59:58.5Z");
}

}
