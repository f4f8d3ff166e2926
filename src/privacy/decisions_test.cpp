#include "core/context_fixture.h"
#include "core/store/store.h"
#include "privacy/decisions.h"
#include "privacy/findings.h"

namespace vellamor::privacy
{

class Decisions : public ContextFixture
{
protected:
    PrivacyFinding find(const std::string& type, const std::string& id)
    {
        return scan_text(context, scanner, {type, id, "DNI 12345678Z", true}).findings.at(0);
    }

    PrivacyFinding decide(const PrivacyFinding& finding, FindingResolution resolution,
                          std::optional<std::string> note = {})
    {
        return resolve_finding(context, memory, {finding.id, resolution, std::move(note)});
    }

    FindingResolution stored(const PrivacyFinding& finding)
    {
        return store::get<PrivacyFinding>(context, finding.id).resolution;
    }

    // What the next start remembers.
    std::vector<RememberedDecision> remembered()
    {
        return context.database.query<RememberedDecision>("SELECT * FROM privacy_memory");
    }

    ResolutionMemory memory{"salt", {}};
    const Scanner scanner{std::shared_ptr<ResolutionMemory>(&memory, [](auto*) {})};
};

TEST_F(Decisions, FalsePositiveIsOneEverywhereUntilItIsReopened)
{
    const auto script = find("script", "1");
    const auto request = find("ai_request", "2");
    EXPECT_EQ(decide(script, FindingResolution::DISMISSED_FALSE_POSITIVE, "  Es un ejemplo ").resolution_note,
              "Es un ejemplo");
    EXPECT_EQ(stored(request), FindingResolution::DISMISSED_FALSE_POSITIVE);
    EXPECT_EQ(find("script", "3").resolution, FindingResolution::DISMISSED_FALSE_POSITIVE);
    EXPECT_EQ(remembered().size(), 1);

    const auto reopened = decide(request, FindingResolution::PENDING);
    EXPECT_EQ(reopened.resolved_at, std::nullopt);
    EXPECT_EQ(stored(script), FindingResolution::DISMISSED_FALSE_POSITIVE);
    EXPECT_EQ(find("script", "4").resolution, FindingResolution::PENDING);
    EXPECT_TRUE(remembered().empty());
}

TEST_F(Decisions, WhatIsSaidOfANoticeSilencesNothingCritical)
{
    const auto scan = [&](const std::string& id, const std::string& text) {
        return scan_text(context, scanner, {"script", id, text, true}).findings.at(0);
    };
    const std::string labelled = "Tel. 600123456";
    const auto critical = scan("1", labelled);
    const auto notice = scan("2", "600123456");
    ASSERT_GT(critical.severity, notice.severity);
    decide(notice, FindingResolution::DISMISSED_FALSE_POSITIVE);
    EXPECT_EQ(stored(critical), FindingResolution::PENDING);
    EXPECT_EQ(scan("3", labelled).resolution, FindingResolution::PENDING);
    EXPECT_EQ(scan("4", "600123456").resolution, FindingResolution::DISMISSED_FALSE_POSITIVE);

    decide(critical, FindingResolution::DISMISSED_FALSE_POSITIVE);
    EXPECT_EQ(scan("5", labelled).resolution, FindingResolution::DISMISSED_FALSE_POSITIVE);
    EXPECT_EQ(scan("6", "600123456").resolution, FindingResolution::DISMISSED_FALSE_POSITIVE);
}

TEST_F(Decisions, ANoticeThatWasSettledIsAskedAgainOnceItIsCritical)
{
    const auto scan = [&](const std::string& text) {
        return scan_text(context, scanner, {"script", "1", text, true}).findings.at(0);
    };
    for (const auto resolution :
         {FindingResolution::DISMISSED_FALSE_POSITIVE, FindingResolution::ACCEPTED_RISK}) {
        decide(scan("600123456"), resolution, "Es el de la consulta");
        EXPECT_EQ(scan("600123456").resolution, resolution);
        const auto critical = scan("Tel. 600123456");
        EXPECT_EQ(critical.resolution, FindingResolution::PENDING);
        decide(critical, resolution, "Es el de la consulta");
        EXPECT_EQ(scan("Tel. 600123456").resolution, resolution);
        decide(scan("600123456"), resolution, "Es el de la consulta");
        EXPECT_EQ(scan("Tel. 600123456").resolution, resolution);
        decide(scan("600123456"), FindingResolution::PENDING);
        EXPECT_TRUE(remembered().empty());
    }
}

TEST_F(Decisions, RiskIsAcceptedForOneSubjectWithAReasonAndNeverForWhatLeaves)
{
    const auto script = find("script", "1");
    EXPECT_EQ(failure_of([&] { decide(script, FindingResolution::ACCEPTED_RISK, " "); }).message,
              "Para asumir el riesgo hay que indicar el motivo.");
    const auto request = find("ai_request", "2");
    EXPECT_EQ(failure_of([&] { decide(request, FindingResolution::ACCEPTED_RISK, "Sí"); }).code,
              ErrorCode::INVALID_INPUT);
    decide(script, FindingResolution::ACCEPTED_RISK, "Es mío");
    EXPECT_EQ(find("script", "1").resolution, FindingResolution::ACCEPTED_RISK);
    EXPECT_EQ(find("script", "3").resolution, FindingResolution::PENDING);
}

TEST_F(Decisions, DecisionThatCannotBeAuditedIsNone)
{
    const auto finding = find("script", "1");
    context.database.execute("ALTER TABLE audit_events RENAME TO gone");
    EXPECT_EQ(failure_of([&] { decide(finding, FindingResolution::DISMISSED_FALSE_POSITIVE); }).code,
              ErrorCode::DATABASE);
    context.database.execute("ALTER TABLE gone RENAME TO audit_events");
    EXPECT_EQ(stored(finding), FindingResolution::PENDING);
    EXPECT_EQ(find("script", "3").resolution, FindingResolution::PENDING);
    EXPECT_TRUE(remembered().empty());
}

}
