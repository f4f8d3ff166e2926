#include "core/context_fixture.h"
#include "core/json.h"
#include "core/store/store.h"
#include "privacy/decisions.h"
#include "privacy/findings.h"

namespace vellamor::privacy
{

class Findings : public ContextFixture
{
protected:
    TextScanReport scan(std::string text, bool persist = true)
    {
        return scan_text(context, scanner, {"script", "1", std::move(text), persist});
    }

    std::vector<PrivacyFinding> kept() { return list_findings(context, {}); }

    std::size_t audited()
    {
        return context.database.query<std::string>("SELECT id FROM audit_events").size();
    }

    const std::shared_ptr<ResolutionMemory> memory =
        std::make_shared<ResolutionMemory>("salt", std::vector<RememberedDecision>());
    const Scanner scanner{memory};
};

TEST_F(Findings, ScanThatIsNotKeptWritesNothing)
{
    EXPECT_EQ(scan("DNI 12345678Z", false).critical_pending, 1);
    EXPECT_TRUE(kept().empty());
    EXPECT_TRUE(announced().empty());
    EXPECT_EQ(audited(), 0);
}

TEST_F(Findings, DataFoundAgainKeepsItsFindingAndDecision)
{
    auto first = scan("DNI 12345678Z, tel. 600 123 456").findings;
    ASSERT_EQ(first.size(), 2);
    EXPECT_EQ(audited(), 1);
    first[0].resolution = FindingResolution::ACCEPTED_RISK;
    first[0].resolution_note = "Es inventado";
    store::save(context, first[0]);
    announced();

    EXPECT_EQ(to_json(scan("DNI 12345678Z, tel. 600 123 456").findings), to_json(first));
    EXPECT_TRUE(announced().empty());

    const auto moved = scan("Tel. 600-123-456. Es el DNI 12345678-Z.").findings;
    ASSERT_EQ(moved.size(), 2);
    EXPECT_EQ(moved[0].id, first[1].id);
    EXPECT_EQ(moved[1].id, first[0].id);
    EXPECT_EQ(moved[1].resolution_note, "Es inventado");

    scan("Nada");
    EXPECT_TRUE(kept().empty());
    EXPECT_TRUE(context.database.query<std::string>("SELECT finding_id FROM privacy_finding_meta").empty());
}

TEST_F(Findings, DataThatOccursTwiceStaysInPlace)
{
    const std::string text = "Tel. 600 123 456, repito: 600 123 456";
    const auto first = scan(text).findings;
    ASSERT_EQ(first.size(), 2);
    announced();
    EXPECT_EQ(to_json(scan(text).findings), to_json(first));
    EXPECT_TRUE(announced().empty());
}

TEST_F(Findings, RememberedDecisionKeepsItsReason)
{
    auto finding = scan("DNI 12345678Z").findings.at(0);
    finding.resolution = FindingResolution::DISMISSED_FALSE_POSITIVE;
    finding.resolution_note = "Ejemplo";
    store::save(context, finding);
    memory->remember({memory->fingerprint(PrivacyCategory::NIF_NIE, "12345678Z"), "GLOBAL",
                      FindingResolution::DISMISSED_FALSE_POSITIVE});
    EXPECT_EQ(to_json(scan("DNI 12345678Z").findings.at(0)), to_json(finding));
}

TEST_F(Findings, KeepTheReasonOfAnAcceptedRiskWhileTheDatumIsAway)
{
    const auto found = scan("DNI 12345678Z").findings.at(0);
    const auto accepted =
        resolve_finding(context, *memory, {found.id, FindingResolution::ACCEPTED_RISK, "Me lo ha pedido"});
    scan("Nada");
    const auto again = scan("DNI 12345678Z").findings.at(0);
    EXPECT_EQ(again.resolution, FindingResolution::ACCEPTED_RISK);
    EXPECT_EQ(again.resolution_note, "Me lo ha pedido");
    EXPECT_EQ(again.resolved_at, accepted.resolved_at);
}

TEST_F(Findings, OtherSubjectsAndFramesAreLeftAlone)
{
    PrivacyFinding frame = scan("DNI 12345678Z").findings.at(0);
    frame.id = "frame";
    frame.location = FrameLocation{};
    store::save(context, frame);
    scan_text(context, scanner, {"deck", "1", "DNI 12345678Z", true});
    scan("Nada");
    EXPECT_EQ(list_findings(context, {"script", "1"}).at(0).id, "frame");
    EXPECT_EQ(list_findings(context, {"deck"}).size(), 1);
}

TEST_F(Findings, ListHasTheMostSevereFirst)
{
    scan("Nació el 3 de mayo de 1950. DNI 12345678Z.");
    const auto all = kept();
    ASSERT_GT(all.size(), 1);
    EXPECT_TRUE(std::ranges::is_sorted(all, std::greater(), &PrivacyFinding::severity));
}

TEST_F(Findings, ThoseOfAiRequestsEndWithTheProgram)
{
    scan_text(context, scanner, {"ai_request", "2", "DNI 12345678Z", true});
    // A damaged one must not keep the program from starting.
    context.database.execute("UPDATE privacy_findings SET data = '{'");
    scan("DNI 12345678Z");
    clean_up_findings(context);
    EXPECT_EQ(kept().size(), 1);
    EXPECT_EQ(context.database.query<std::string>("SELECT finding_id FROM privacy_finding_meta").size(), 1);
}

TEST_F(Findings, TextThatIsTooLongIsRefused)
{
    EXPECT_THROW(scan(std::string((4 << 20) + 1, ' ')), AppError);
}

}
