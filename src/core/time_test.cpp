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

TEST(Time, StampsOfOthersAreReadIfTheyCanBeCounted)
{
    using namespace std::chrono;
    EXPECT_EQ(from_rfc3339("2026-03-01T14:00:00.5+02:00"), sys_days(2026y / March / 1) + 12h + 500ms);
    for (const char* text :
         {"2026-03-01", "2026-02-30T12:00:00Z", "9999-12-31T23:59:59Z", "0001-01-01T00:00:00Z"})
        EXPECT_FALSE(from_rfc3339(text)) << text;
}

}
