#include "core/files.h"
#include "core/json.h"
#include "evidence/claims/rules.h"

#include <gtest/gtest.h>

#include <filesystem>

using namespace vellamor;

// The page says beforehand what stands in the way of a confirmation, and its tests read the same cases.
TEST(Findings, StandInTheWayAsThePageSays)
{
    const Json cases = parse_json(read_file("src/evidence/claims/finding_cases.json"));
    for (const Json& wanted : cases.as_array()) {
        ReviewFinding finding{.rule = from_value<std::string>(wanted.at("rule")),
                              .severity = from_value<ReviewSeverity>(wanted.at("severity"))};
        const auto count = [&] { return evidence::obstacles({.findings = {finding}}).size(); };
        EXPECT_EQ(count() == 1, wanted.at("is_obstacle").as_bool()) << to_json(wanted);
        EXPECT_EQ(evidence::can_be_dismissed(finding), wanted.at("can_be_dismissed").as_bool())
            << to_json(wanted);
        finding.resolved = true;
        EXPECT_EQ(count(), 0) << to_json(wanted);
    }
}
