#include "editorial/memory/memory.h"

#include "core/context_fixture.h"
#include "core/time.h"
#include "domain/services/text_scanner.h"
#include "editorial/component.h"

namespace vellamor::editorial
{

namespace
{

// Knows one patient.
class Scanner : public TextScanner
{
public:
    TextScanReport scan(const ScanSubject&, std::string_view text) override
    {
        TextScanReport report;
        report.critical_pending = text.find("Juana") == text.npos ? 0 : 1;
        return report;
    }

    void keep_findings(const ScanSubject&, std::string_view) override {}
};

}

class Memory : public ContextFixture
{
protected:
    Memory()
    {
        register_component(context, router);
        context.services.provide<TextScanner>(std::make_shared<Scanner>());
    }

    EditorialMemoryItem save(std::string_view arguments)
    {
        return call<EditorialMemoryItem>("editorial.memory_save", arguments);
    }

    std::size_t marked(std::string_view line)
    {
        const Json analysis = call("editorial.analyze_text",
                                   fmt::format(R"({{"text": "Un chute de energía.", "line_id": {}}})", line));
        std::size_t count = 0;
        for (const Json& finding : analysis.at("style").at("findings").as_array())
            count += finding.at("rule") == "FORBIDDEN_EXPRESSION" ? 1 : 0;
        return count;
    }

    std::int64_t decisions()
    {
        return *context.database.query_first<std::int64_t>("SELECT count(*) FROM feedback_events");
    }
};

TEST_F(Memory, ExpressionAppliesToItsLineUntilItIsForgotten)
{
    const EditorialMemoryItem item =
        save(R"({"kind": "FORBIDDEN_PHRASE", "key": " chute de energía ", "line_id": "a"})");
    EXPECT_EQ(marked(R"("a")"), 1);
    EXPECT_EQ(marked(R"("b")"), 0);
    EXPECT_EQ(marked("null"), 0);

    const EditorialMemoryItem again = save(
        R"({"kind": "FORBIDDEN_PHRASE", "key": "Chute de energia", "line_id": "a", "expires_in_days": 1})");
    EXPECT_EQ(again.id, item.id);
    EXPECT_EQ(again.hits, 2);
    EXPECT_EQ(again.key, "Chute de energia");
    EXPECT_GT(again.expires_at, now_rfc3339());

    call("editorial.memory_set_enabled", R"({"enabled": false})");
    EXPECT_EQ(marked(R"("a")"), 0);
    call("editorial.memory_set_enabled", R"({"enabled": true})");
    context.database.execute("UPDATE editorial_memory SET expires_at = '2020-01-01T00:00:00Z'");
    EXPECT_EQ(marked(R"("a")"), 0);
    EXPECT_EQ(call<EditorialMemoryState>("editorial.memory_state").expired, 1);
}

TEST_F(Memory, LearnsDecisionsButNothingOfAPatient)
{
    const auto decide = [&](std::string_view text) {
        return call(
            "editorial.memory_feedback",
            fmt::format(
                R"({{"accepted": false, "subject_type": " hook ", "before": "{}", "reason": "soso"}})",
                text));
    };
    const Json learned = decide("Todo sobre la sal");
    EXPECT_EQ(learned.at("kind"), "REJECTED_CHANGE");
    EXPECT_EQ(learned.at("origin"), "LEARNED");
    EXPECT_EQ(learned.at("note"), "Aprendido de una propuesta de tipo «hook»: soso");
    EXPECT_EQ(decide(std::string(1000, 'a')).at("key").as_string().size(), 300);
    EXPECT_EQ(decide("Juana dejó la sal"), Json());
    EXPECT_EQ(decide(" "), Json());
    EXPECT_EQ(decisions(), 4);
    call("editorial.memory_feedback",
         R"({"accepted": false, "subject_type": "hook", "before": "Sal", "reason": "Juana no lo quiere"})");
    EXPECT_EQ(
        context.database.query<std::string>("SELECT id FROM feedback_events WHERE reason LIKE '%Juana%'"),
        std::vector<std::string>());

    save(R"({"kind": "TERM", "key": "Juana"})");
    EXPECT_EQ(call<int>("editorial.memory_reset", R"({"only_learned": true})"), 2);
    EXPECT_EQ(call<int>("editorial.memory_reset"), 1);
    call("editorial.memory_set_enabled", R"({"enabled": false})");
    EXPECT_EQ(decide("Todo sobre la sal"), Json());
    EXPECT_EQ(decisions(), 6);
}

}
