#include "core/audit.h"

#include "core/context_fixture.h"
#include "core/kinds_fixture.h"

namespace vellamor
{

using AuditTest = ContextFixture;

TEST_F(AuditTest, LongTextsNeverReachTheLog)
{
    std::string long_text;
    for (int character = 0; character < 128; ++character)
        long_text += "ñ";
    const std::string kept = to_json(long_text);
    const auto event = audit::record(
        context, {.kind = AuditKind::SHEARED,
                  .project_id = "p",
                  .detail = {{"kept", long_text}, {"list", {{{"text", long_text + "x"}}, 3, nullptr}}}});
    EXPECT_EQ(to_json(event.detail), R"({"kept":)" + kept + R"(,"list":[{"text":"[omitido:129c]"},3,null]})");

    const auto stored = context.database.query<AuditEvent>("SELECT * FROM audit_events");
    ASSERT_EQ(stored.size(), 1);
    EXPECT_EQ(to_json(stored[0]), to_json(event));
    EXPECT_EQ(stored[0].schema_version, 1);
    EXPECT_EQ(to_json(audit::record(context, {.kind = AuditKind::SOLD}).detail), "{}");
}

}
