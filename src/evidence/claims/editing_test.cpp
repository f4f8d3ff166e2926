/*
 * Checks how claims are quoted, confirmed, decided on, proposed links for and excluded, from the
 * command down to what the store then holds. The fixture gives each test a source of its own and
 * helpers that add a claim to script "g" and quote from that source. The tests lead one or two
 * claims through several steps, and each step builds on the state that the one before has left, so
 * their order matters.
 */
#include "core/audit.h"
#include "domain/services/ai_gateway_fixture.h"
#include "evidence/claims/claims_fixture.h"
#include "evidence/claims/proposals.h"

namespace vellamor::evidence
{

namespace
{

class ClaimEditingTest : public ClaimsFixture
{
protected:
    // The default text names two groups, children and pregnant women, of which the source says
    // nothing. That gives two findings of the same rule.
    Claim add(const std::string& text = "La terapia mejora la salud de los niños y de las embarazadas")
    {
        return ask<Claim>("evidence.claim_create", {{"text", text}, {"script_id", "g"}});
    }

    Claim quote(const Claim& claim, const std::string& quote)
    {
        return ask<Claim>(
            "evidence.claim_link",
            {{"claim_id", claim.id}, {"source_id", source.id}, {"relation", "SUPPORTS"}, {"quote", quote}});
    }

    // Two blanks and a line break stand between words here, so a quote typed with single blanks
    // fits only if white space is matched loosely.
    const SourceRecord source =
        save_source("Therapy and health", "Adults  who had\ntherapy had Better health.");
};

}

// Case and blanks don't matter for finding a quote, but the words are kept as they were typed,
// without the blanks around them.
TEST_F(ClaimEditingTest, AQuoteStandsInItsSource)
{
    Claim claim = add();
    claim = quote(claim, " WHO HAD therapy ");
    const auto span = store::get<EvidenceSpan>(context, claim.links.at(0).evidence_span_id.value());
    EXPECT_EQ(span.quote, "WHO HAD therapy");
    EXPECT_EQ(span.location, SpanLocation::ABSTRACT);
    // This quote runs across the line break and has no start; the single word quoted next has one,
    // although its case differs.
    EXPECT_FALSE(span.char_start);
    claim = quote(claim, "better");
    ASSERT_EQ(claim.links.size(), 1);
    // Counted in the abstract as it was saved: "Adults" and two blanks fill 0 to 7, "who had" and
    // the line break 8 to 15, "therapy had " 16 to 27.
    EXPECT_EQ(store::get<EvidenceSpan>(context, *claim.links[0].evidence_span_id).char_start, 28);
    EXPECT_EQ(failure_of([&] { quote(claim, "better health for all"); }).detail,
              "NO_VERIFICABLE_CON_EL_TEXTO_DISPONIBLE");
    // The limit is 600, so this is one letter too long. It is refused for its length before it is
    // looked up, hence the other kind of failure.
    EXPECT_EQ(failure_of([&] { quote(claim, std::string(601, 'a')); }).code, ErrorCode::INVALID_INPUT);
    // The source no longer says so.
    store::update<SourceRecord>(context, source.id,
                                [](SourceRecord& changed) { changed.abstract_text = "Adults."; });
    // Linking a second source has the whole claim judged again, and the earlier quote, which its
    // source no longer contains, blocks it.
    const Claim judged = link(claim, save_source("Another", "Children, pregnancy."));
    EXPECT_EQ(judged.status, ReviewStatus::BLOQUEADO);
}

// The confirmation carries the updated_at of the claim that the person read, and is refused if the
// claim would now be judged differently.
TEST_F(ClaimEditingTest, AClaimIsConfirmedAsItWasRead)
{
    Claim read = link(add(), source);
    // Runs over a copy of the findings, because read is replaced on each pass.
    for (const ReviewFinding& finding : std::vector(read.findings))
        read = resolve(read, finding.id);
    // Holds read by reference, so the second call sends the time of the claim that was loaded in
    // between.
    const auto confirm_read = [&] {
        return ask<Claim>("evidence.claim_confirm", {{"claim_id", read.id},
                                                     {"confirmed", true},
                                                     {"reviewer_name", "Ana"},
                                                     {"seen_at", read.updated_at}});
    };
    // The journal has corrected it meanwhile.
    store::update<SourceRecord>(context, source.id,
                                [](SourceRecord& changed) { changed.notices = {SourceNotice::CORRECTED}; });
    EXPECT_EQ(failure_of(confirm_read).code, ErrorCode::CONFLICT);
    // The refused attempt has left the newly judged claim in the store. Reading it again is all
    // that the second attempt needs.
    read = store::get<Claim>(context, read.id);
    EXPECT_EQ(read.findings.back().rule, "HUMAN_CONFIRMATION_PENDING");
    EXPECT_EQ(confirm_read().status, ReviewStatus::VERIFICADO);
}

// Two findings share one rule, so only the id tells them apart. The second is resolved first, to
// show that the other stays open and still prevents a confirmation.
TEST_F(ClaimEditingTest, ADecisionHoldsForOneFinding)
{
    Claim claim = link(add(), source);
    ASSERT_EQ(open_rules(claim),
              (std::vector<std::string>{"POPULATION_EXTRAPOLATION", "POPULATION_EXTRAPOLATION"}));
    const std::string first = claim.findings[0].id;
    const std::string second = claim.findings[1].id;
    claim = resolve(claim, second);
    EXPECT_EQ(open_rules(claim).size(), 1);
    EXPECT_FALSE(claim.findings[0].resolved);
    EXPECT_EQ(claim.findings[1].resolution_note, "Comprobado a mano.");
    EXPECT_EQ(failure_of([&] { confirm(claim); }).code, ErrorCode::REVIEW_REQUIRED);
    claim = resolve(claim, first);

    claim = confirm(claim);
    EXPECT_EQ(claim.status, ReviewStatus::VERIFICADO);
    EXPECT_EQ(audit::list(context, {})[0].subject, "claim:" + claim.id);
    // Accents and capitals are no change, another kind is one.
    const auto patch = [&](const Json& changes) {
        return ask<Claim>("evidence.claim_update", {{"id", claim.id}, {"patch", changes}});
    };
    EXPECT_EQ(patch({{"text", "la terapia mejora la salud de los niños y de las embarazadas"}}).status,
              ReviewStatus::VERIFICADO);
    // The confirmation was given for the former kind, so the claim asks for another review.
    claim = patch({{"kind", "OPINION"}});
    EXPECT_TRUE(claim.needs_rereview);
    EXPECT_EQ(open_rules(claim).back(), "DEPENDENCY_CHANGED");
}

// The gateway returns the answer that the test puts into it and keeps the request, so both sides
// of the exchange can be checked.
TEST_F(ClaimEditingTest, AnAiOnlyProposes)
{
    const auto status = [&] { return call<EvidenceAiStatus>("evidence.ai_status"); };
    EXPECT_FALSE(status().available);
    const auto gateway = std::make_shared<FixedGateway>();
    context.services.provide<AiGateway>(gateway);
    EXPECT_TRUE(status().available);
    const auto prepare = [&](const Json& extra) {
        return ask<PendingAiRequest>("evidence.ai_links_prepare",
                                     {{"script_id", "g"}, {"extra_source_ids", extra}});
    };
    EXPECT_EQ(failure_of([&] { prepare({source.id}); }).message, "No hay afirmaciones detectadas todavía.");
    const Claim claim = add();
    EXPECT_EQ(failure_of([&] { prepare(boost::json::array{"nada"}); }).message,
              "No hay fuentes en la biblioteca que proponer.");
    store::save(context, SourceRecord{.id = "retractada", .notices = {SourceNotice::RETRACTED}});
    // One source is asked for twice and a retracted one once. The request must name the first a
    // single time and leave out the other.
    prepare(boost::json::array{source.id, source.id, "retractada"});
    EXPECT_EQ(gateway->request.user, "1. " + claim.text);
    EXPECT_EQ(gateway->request.source_ids, std::vector{source.id});
    EXPECT_EQ(gateway->request.max_output_tokens, 410);

    const std::string proposal =
        fmt::format(R"({{"claim_index":1,"source_id":"{}","relation":"CONTEXT","rationale":"{}"}})",
                    source.id, std::string(500, 'a'));
    // The same link stands twice in the answer and makes one proposal, with its rationale cut from
    // 500 letters to 400. The claim_index of 1 matches the numbering in the request, which starts
    // at 1.
    gateway->answer = fmt::format(R"({{"links":[{0},{0}]}})", proposal);
    const auto proposals = ask<std::vector<AiLinkProposal>>("evidence.ai_links_run", {{"token", "token"}});
    ASSERT_EQ(proposals.size(), 1);
    EXPECT_EQ(proposals[0].claim_id, claim.id);
    EXPECT_EQ(proposals[0].rationale.size(), 400);
    EXPECT_FALSE(proposals[0].was_removed);
    // A proposal alone leaves the claim as it was; linking is up to a person.
    EXPECT_TRUE(store::get<Claim>(context, claim.id).links.empty());

    // Once somebody has taken the source off, the same answer is still proposed, but marked as
    // removed before.
    unlink(link(claim, source), source);
    prepare(boost::json::array{source.id});
    EXPECT_EQ(ask<std::vector<AiLinkProposal>>("evidence.ai_links_run", {{"token", "token"}})[0].was_removed,
              true);
}

TEST_F(ClaimEditingTest, NothingIsExcludedThatIsWrongAndStillSaid)
{
    const std::string walking = "Caminar a diario reduce el riesgo de infarto.";
    const std::string advice = "Consulta a tu médico de cabecera.";
    const std::string abstract_text = "Adults who walk every day had fewer infarctions.";
    // Hides the member of the same name, which is const, while this one has to be retracted later.
    SourceRecord source = save_source("Walking", abstract_text);
    Script script = save_script({walking, advice}, {source.id});
    const auto exclude = [&](const Claim& claim) { ask<bool>("evidence.claim_delete", {{"id", claim.id}}); };
    const auto excluded = [&] {
        return ask<std::vector<std::string>>("evidence.excluded_sentences", {{"script_id", script.id}});
    };
    auto claims = extract(script);
    // The retraction is saved without judging the claims again, so the refusal below depends on
    // deletion judging them itself.
    source.notices = {SourceNotice::RETRACTED};
    store::save(context, source);
    for (const Claim& claim : claims) {
        EXPECT_EQ(failure_of([&] { exclude(claim); }).code, ErrorCode::REVIEW_REQUIRED);
        // Without the study it is no better, whatever it is called.
        unlink(claim, source);
        ask<Claim>("evidence.claim_update", {{"id", claim.id}, {"patch", {{"kind", "OPINION"}}}});
        EXPECT_TRUE(failure_of([&] {
                        exclude(claim);
                    }).message.ends_with("Se apoyaba en una fuente retractada y no tiene otra."));
        EXPECT_EQ(store::get<Claim>(context, claim.id).status, ReviewStatus::EVIDENCIA_INSUFICIENTE);
    }
    // None of the refused deletions may leave an exclusion behind.
    EXPECT_TRUE(excluded().empty());

    const SourceRecord other = save_source("More walking", abstract_text);
    // A source that isn't retracted gives the claim evidence again, so the deletion that was
    // refused before now goes through.
    link(claims[0], other);
    exclude(claims[0]);
    EXPECT_EQ(excluded(), std::vector<std::string>{walking});
    claims =
        ask<std::vector<Claim>>("evidence.sentence_include", {{"script_id", script.id}, {"text", walking}});
    const auto again = std::ranges::find(claims, walking, &Claim::text);
    ASSERT_TRUE(again != claims.end());
    // With the study that it had.
    EXPECT_TRUE(std::ranges::find(again->links, other.id, &ClaimLink::source_id) != again->links.end());
    EXPECT_TRUE(excluded().empty());
    // Other words are another claim, and one that is wrong goes with its sentence.
    say(script, 1, "Un abrazo a todos y hasta el martes.");
    // The claim about the advice was refused exclusion to the end, yet the run drops it once its
    // sentence is no longer in the script.
    EXPECT_EQ(texts(extract(script)), std::vector<std::string>{walking});
}

}
