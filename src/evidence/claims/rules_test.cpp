/*
 * Checks which rules stay open once a claim has been linked to a source, and whether the claim can
 * then be confirmed. Sources are saved with short abstracts, claims are created and linked through
 * the claim commands, and open_rules gives the names that are compared. The first test wants a
 * given rule among those found, while later ones compare the whole list, so a rule that fires too
 * often breaks them. The last tests turn to chosen quotes, to a rule that meets a claim confirmed
 * earlier, and to declared interests.
 */
#include "domain/records/profiles.h"
#include "evidence/claims/claims_fixture.h"
#include "evidence/claims/judge.h"

namespace vellamor::evidence
{

namespace
{

using Rules = std::vector<std::string>;
using Change = std::function<void(SourceRecord&)>;

class ClaimRulesTest : public ClaimsFixture
{
protected:
    // The claim comes back as link returns it, not as claim_create does, so its findings already
    // take the source into account.
    Claim claim_with(const std::string& text, const SourceRecord& source)
    {
        return link(ask<Claim>("evidence.claim_create", {{"text", text}, {"script_id", "g"}}), source);
    }
};

// Given to save_source by its row. It replaces the notices instead of adding one, so the
// retraction is the sole notice of the source.
void is_retracted(SourceRecord& source)
{
    source.notices = {SourceNotice::RETRACTED};
}

void is_cohort(SourceRecord& source)
{
    source.evidence_type = EvidenceType::OBSERVATIONAL;
}

// Its row uses a claim that the trial text would otherwise bear out, so the status alone has to
// stop it.
void does_not_exist(SourceRecord& source)
{
    source.validation_status = SourceValidationStatus::NOT_FOUND;
}

}

// A row has to hold twice: its rule must be open, and confirm must be refused. Other rules may be
// open beside the one named.
TEST_F(ClaimRulesTest, AMisleadingClaimIsNeverConfirmedAsItStands)
{
    // A hazard ratio of 0·70 is a relative fall of 30 %, as 1 - 0.70 = 0.30. So 50 % is another
    // figure, 30 % without its kind is unspecified, and 30 % absolute is wrong. The 95 % belongs
    // to the interval and mustn't back an efficacy of 95 %.
    const std::string trial =
        "Among 1200 adults with hypertension, salt restriction reduced mortality (hazard "
        "ratio 0·70; 95% CI, 0.55 to 0.90) over 24 months.";
    // Patients come up only as a hope for later. That mention mustn't turn a study of mice and
    // rats into one of people.
    const std::string mice =
        "We treated mice with the compound. Inflammation was reduced by 40% in rats. It may "
        "help patients one day.";

    struct Case {
        std::string claim;
        std::string title;
        std::string abstract_text;
        std::string rule;
        // Rows with four values get this one, which leaves the record as save_source makes it.
        Change change = [](SourceRecord&) {};
    };

    // Some figures are near misses: 0.5 mg is a dose and not a ratio that would give 50 %, and 30
    // patients aren't 30 %. Two rows hide a soft hyphen within a word or a no-break space before
    // the percent sign, and must still be read like plain text.
    const Case cases[] = {
        // Another figure.
        {"Reducir la sal baja la mortalidad relativa un 50 % en adultos", "Salt", trial,
         "FIGURE_NOT_IN_AVAILABLE_TEXT"},
        {"Reducir la sal es un 95 % eficaz contra la mortalidad", "Salt", trial,
         "FIGURE_NOT_IN_AVAILABLE_TEXT"},
        {"El fármaco baja el dolor relativo un 50 %", "Pain",
         "Adults received placebo or 0.5 mg daily. Pain was reduced by 12%.", "FIGURE_NOT_IN_AVAILABLE_TEXT"},
        {"El fármaco baja el dolor relativo un 30 %", "Pain", "In 30 patients pain was reduced by 12%.",
         "FIGURE_NOT_IN_AVAILABLE_TEXT"},
        // What is relative isn't absolute.
        {"Reducir la sal baja la mortalidad un 30 % en adultos", "Salt", trial, "EFFECT_MEASURE_UNSPECIFIED"},
        {"Reducir la sal baja la mortalidad un 30 % absoluto", "Salt", trial, "RELATIVE_AS_ABSOLUTE"},
        // The opposite.
        {"La restricción de sal aumenta la mortalidad en adultos", "Salt", trial, "OPPOSITE_EFFECT"},
        {"La restricción de sal no reduce la mortalidad en adultos", "Salt", trial, "OPPOSITE_EFFECT"},
        {"La vitamina reduce la mortalidad por infarto", "Vitamin",
         "In 300 participants vitamin supplements did not reduce mortality or infarction.",
         "NULL_RESULT_AS_EFFECT"},
        {"El fármaco mejora la memoria", "Memory", "The drug worsened memory in 40 adults.",
         "OPPOSITE_EFFECT"},
        {"El fármaco aumenta la HbA1c", "A trial", "In 90 adults the drug reduced HbA1c.", "OPPOSITE_EFFECT"},
        {"El fármaco eleva los triglicéridos", "A trial", "In 90 adults the drug lowered triglycerides.",
         "OPPOSITE_EFFECT"},
        {"El fármaco aumenta la glucosa", "A trial",
         "In 90 adults the drug reduced pain, glucose and weight.", "OPPOSITE_EFFECT"},
        {"El fármaco reduce la mortalidad", "A trial", "In adults the drug increased mortality.",
         "OPPOSITE_EFFECT"},
        {"El fármaco reduce la mortalidad", "A trial",
         "The drug did not result in a significantly lower mortality than placebo in adults.",
         "NULL_RESULT_AS_EFFECT"},
        {"El tratamiento es eficaz contra la migraña", "Migraine",
         "The treatment was not effective against migraine in adults.", "NULL_RESULT_AS_EFFECT"},
        {"Los antibióticos no curan la otitis", "Otitis", "Antibiotics cured otitis in 90 children.",
         "OPPOSITE_EFFECT"},
        // Nobody was studied, or somebody else.
        {"El tratamiento baja la inflamación", "A compound reduces inflammation in mice", mice,
         "EXTRAPOLATION"},
        {"El tratamiento baja la inflamación", "A compound", "Mice were randomized. Inflammation fell.",
         "EXTRAPOLATION"},
        {"Reducir la sal ayuda a los bebés con hipertensión", "Salt", trial, "POPULATION_EXTRAPOLATION"},
        {"Reducir la sal ayuda a las embarazadas con hipertensión", "Salt", trial,
         "POPULATION_EXTRAPOLATION"},
        // Not what the source can show.
        {"La sal causa hipertensión", "Salt and hypertension", "A cohort of adults.", "CAUSAL_LANGUAGE",
         is_cohort},
        {"La dieta sin sal siempre baja la hipertensión", "Salt", trial, "OVERCERTAINTY"},
        {"La dieta sin sal siem\u00adpre baja la hipertensión", "Salt", trial, "OVERCERTAINTY"},
        {"La dieta sin sal es un 100\u00a0% eficaz", "Salt", trial, "OVERCERTAINTY"},
        {"El estudio habla de «una caída enorme de la mortalidad»", "Salt", trial,
         "NO_VERIFICABLE_CON_EL_TEXTO_DISPONIBLE"},
        {"Las plantas tropicales crecen mucho durante los inviernos", "Salt", trial, "LOW_CONCORDANCE"},
        // No source at all.
        {"Reducir la sal baja la mortalidad", "Salt", trial, "RETRACTED_SOURCE", is_retracted},
        {"Reducir la sal baja la mortalidad", "Salt", trial, "SOURCE_NOT_FOUND", does_not_exist},
    };
    for (const Case& misleading : cases) {
        // A source for each row, so that a retraction set for one doesn't reach the next.
        const SourceRecord source =
            save_source(misleading.title, misleading.abstract_text, misleading.change);
        const Claim claim = claim_with(misleading.claim, source);
        const Rules rules = open_rules(claim);
        EXPECT_NE(std::ranges::find(rules, misleading.rule), rules.end())
            << misleading.claim << ": " << fmt::format("{}", fmt::join(rules, ", "));
        // Finding the rule isn't enough. It must also block the confirmation, and with this code
        // rather than some other error.
        EXPECT_EQ(failure_of([&] { confirm(claim); }).code, ErrorCode::REVIEW_REQUIRED) << misleading.claim;
    }
}

// The counterpart of the test above: a true claim in other words or another notation must leave no
// rule open.
TEST_F(ClaimRulesTest, ARightClaimIsConfirmed)
{
    // Notations differ between source and claim: 2,450 has to match 2.450, 12·4 has to match 12,4,
    // and type II is tipo 2. A relative risk of 0·65 is a fall of 35 %, as 1 - 0.65 = 0.35. The
    // claim of 8 to 12 % rounds 8.1 and 12.4.
    const std::string trial =
        "In 2,450 older adults the vaccine was 95% effective (95% CI, 90.1 to 97.2). "
        "Influenza fell from 12·4 to 8.1%, relative risk 0·65, in type II diabetes too.";
    // The year 2019 isn't in the source and mustn't be taken for a missing figure.
    const std::string claims[] = {
        "La vacuna es un 95 % eficaz en mayores",
        "En 2019 2.450 personas mayores recibieron la vacuna",
        "La gripe bajó del 12,4 % al 8,1 % con la vacuna",
        "La vacuna baja la gripe un 35 % relativo (IC 95 %)",
        "La gripe bajó entre un 8 y un 12 % con la vacuna",
        "La vacuna sirve en la diabetes tipo 2",
        "¿Y si bebes alcohol después de la vacuna?",
        "Hay datos preliminares sobre la vacuna en mayores",
    };
    for (const std::string& text : claims) {
        Claim claim = claim_with(text, save_source("The influenza vaccine", trial));
        EXPECT_EQ(open_rules(claim), Rules()) << text;
        // Read before claim is replaced below, because confirming raises the level from what the
        // source offers to HUMAN_EDITORIAL.
        EXPECT_EQ(claim.validation_level, ValidationLevel::TITLE_ABSTRACT) << text;
        claim = confirm(claim);
        EXPECT_EQ(claim.status, ReviewStatus::VERIFICADO) << text;
        EXPECT_EQ(claim.validation_level, ValidationLevel::HUMAN_EDITORIAL);
    }
}

// Each is true, but for what the source never said.
TEST_F(ClaimRulesTest, AClaimSaysNoMoreThanItsSource)
{
    struct Case {
        std::string claim;
        std::string abstract_text;
        // None for what is said as it was found.
        std::string rule;
    };

    // 8 weeks are 56 days, so two months pass as a round figure. 8 days don't, although the number
    // 8 is in the text.
    const std::string cholesterol =
        "We randomised 180 adults to plant sterols or placebo for 8 weeks. LDL cholesterol decreased by 9%.";
    // 26 % more common compares two groups. It doesn't mean that 26 of 100 users have the disease,
    // which is what the rejected claim makes of it.
    const std::string women =
        "In this cohort, breast cancer was 26% more common in users of hormone therapy than in other women.";
    // The first and last sentences are distractions: a level in the blood that increased is no
    // effect on falls, and falling asleep is no fall.
    const std::string falls =
        "Serum vitamin D increased. We randomised 2,310 older adults to vitamin D or placebo. "
        "Vitamin D did not reduce falls. People with insomnia fall asleep late.";
    // Death is named as what was measured, not as a harm of the vaccine, and fractures are named
    // without having been assessed. Neither mention may count as a result.
    const std::string heart =
        "We randomised 2,500 adults. The primary outcome was death from any cause. Fractures were not "
        "assessed. Mortality was lower with the vaccine.";
    // The result names the therapy by its abbreviation, so the winner is known only once CT is
    // tied to the words before it.
    const std::string therapy =
        "We randomised 214 adults to cognitive therapy (CT) or zopiclone. CT was superior to zopiclone.";
    // The answer depends on time, comparison and group: pain is relieved at three months but not
    // at six, no better than by swimming, and nobody with kidney disease took part.
    const std::string yoga =
        "We randomised 240 adults to yoga therapy, swimming or advice. At three months yoga relieved pain as "
        "well as swimming; mood did not differ. At six months there was no difference in pain. People with "
        "kidney disease were excluded.";
    // Many neighbours differ in one thing. A pilot trial is too weak for "alivia" but enough for
    // "podría aliviar", and the claim about metformin passes once it names diabetes.
    const Case cases[] = {
        {"Los esteroles bajan el colesterol un 9 % relativo en 8 semanas", cholesterol, ""},
        {"Los esteroles bajan el colesterol en dos meses", cholesterol, ""},
        {"Los esteroles bajan el colesterol en 8 días", cholesterol, "FIGURE_OF_SOMETHING_ELSE"},
        {"Los esteroles previenen los infartos", cholesterol, "OUTCOME_NOT_STUDIED"},
        {"Con la terapia hormonal, el cáncer de mama es un 26 % más frecuente en términos relativos", women,
         ""},
        {"El 26 % de las mujeres con terapia hormonal tiene cáncer de mama", women, "DIFFERENCE_AS_SHARE"},
        {"La vitamina D no reduce las caídas", falls, ""},
        {"La vitamina D reduce las caídas", falls, "NULL_RESULT_AS_EFFECT"},
        {"El yoga alivia el dolor", "In this pilot trial we randomised 40 adults. Yoga relieved pain.",
         "TENTATIVE_SOURCE"},
        {"El yoga podría aliviar el dolor",
         "In this pilot trial we randomised 40 adults. Yoga relieved pain.", ""},
        {"El yoga alivia el dolor", "We randomised 400 adults. Yoga may relieve pain.", "TENTATIVE_SOURCE"},
        {"La metformina alarga la vida", "We randomised patients with diabetes. Metformin reduced mortality.",
         "NARROWER_SOURCE"},
        {"En la diabetes, la metformina alarga la vida",
         "We randomised patients with diabetes. Metformin reduced mortality.", ""},
        {"El naproxeno baja la fiebre", "We randomised adults. Ibuprofen reduced fever.", "OTHER_DRUG"},
        {"El resveratrol alarga la vida de los ratones", "Resveratrol prolonged life in mice.", ""},
        {"La vacuna redujo la mortalidad", heart, ""},
        {"La vacuna aumentó la mortalidad", heart, "OPPOSITE_EFFECT"},
        {"La vacuna evita fracturas", heart, "OUTCOME_NOT_STUDIED"},
        {"Los apósitos reducen las infecciones",
         "We randomised 300 adults. None of the dressings reduced infections.", "NULL_RESULT_AS_EFFECT"},
        {"La zopiclona funciona mejor que la terapia", therapy, "COMPARISON_REVERSED"},
        {"La terapia funciona mejor que la zopiclona", therapy, ""},
        {"El yoga alivia el dolor y no cambia el ánimo", yoga, ""},
        {"El yoga alivia el dolor de los riñones", yoga, "DENIED_BY_SOURCE"},
        {"El yoga alivia el dolor a los seis meses", yoga, "DENIED_BY_SOURCE"},
        {"El yoga alivia el dolor a los tres meses", yoga, ""},
        {"El yoga alivia el dolor mejor que la natación", yoga, "COMPARISON_REVERSED"},
        {"Mucha gente fumaba, y el yoga alivia el dolor", "We randomised adults. Yoga relieved pain.", ""},
        {"El ejercicio reduce el cansancio y mejora el sueño",
         "Se asignó al azar a 90 adultos. El ejercicio redujo el cansancio y mejoró el sueño.", ""},
        {"El ejercicio aumenta el cansancio",
         "Se asignó al azar a 90 adultos. El ejercicio redujo el cansancio y mejoró el sueño.",
         "OPPOSITE_EFFECT"},
    };
    for (const Case& said : cases) {
        // With the type unknown, no row can lean on a study design stored in the record.
        const SourceRecord source = save_source("A study", said.abstract_text, [](SourceRecord& record) {
            record.evidence_type = EvidenceType::UNKNOWN;
        });
        const Rules rules = open_rules(claim_with(said.claim, source));
        // The whole list is compared, so a second rule fails a row just as a missing one does.
        EXPECT_EQ(rules, said.rule.empty() ? Rules() : Rules{said.rule}) << said.claim;
    }
}

TEST_F(ClaimRulesTest, TheChosenPassageIsReadByItself)
{
    // Support, doubt and denial stand in one abstract, so the verdict has to change with the quote
    // alone.
    const SourceRecord source = save_source(
        "Yoga",
        "Yoga relieved back pain in adults. Yoga may relieve pain in people with diabetes. The sun rose. "
        "Yoga did not relieve back pain.");
    // The order of the names counts, as vectors are compared. The second passage gets two: one for
    // "may" and one for being about people with diabetes.
    const std::pair<std::string, Rules> cases[] = {
        {"Yoga relieved back pain in adults.", {}},
        {"Yoga may relieve pain in people with diabetes.", {"TENTATIVE_SOURCE", "NARROWER_SOURCE"}},
        {"Yoga did not relieve back pain.", {"PASSAGE_SAYS_OTHERWISE"}},
        {"The sun rose.", {"PASSAGE_OF_SOMETHING_ELSE"}},
    };
    for (const auto& [quote, rules] : cases) {
        const Claim claim = ask<Claim>("evidence.claim_create",
                                       {{"text", "El yoga alivia el dolor de espalda"}, {"script_id", "g"}});
        EXPECT_EQ(open_rules(ask<Claim>("evidence.claim_link", {{"claim_id", claim.id},
                                                                {"source_id", source.id},
                                                                {"relation", "SUPPORTS"},
                                                                {"quote", quote}})),
                  rules)
            << quote;
    }
}

TEST_F(ClaimRulesTest, ABetterRuleOnlyHintsAtWhatIsConfirmed)
{
    const SourceRecord source = save_source("Salt", "In 30 adults salt restriction reduced hypertension.");
    Claim claim = claim_with("Reducir la sal siempre baja la hipertensión", source);
    ASSERT_EQ(open_rules(claim), Rules{"OVERCERTAINTY"});
    // Resolved first, since an open finding would make confirm fail.
    confirm(resolve(claim, claim.findings.front().id));
    // As an earlier version has stored it, which didn't know the rule.
    store::update<Claim>(context, claim.id, [](Claim& stored) { stored.findings.clear(); });

    // Reads the claim again inside the transaction, so the verdict rests on what is stored and not
    // on the test's own copy.
    const auto judged = [&] {
        return context.database.write([&](Transaction& transaction) {
            Judge judge(context, transaction);
            Claim stored = store::get<Claim>(transaction, claim.id);
            judge.settle(stored);
            return stored;
        });
    };
    // The second round starts from what the first one left, and must not withdraw the confirmation
    // either.
    for (int time = 0; time < 2; ++time) {
        claim = judged();
        EXPECT_EQ(claim.status, ReviewStatus::VERIFICADO);
        EXPECT_EQ(open_rules(claim), Rules());
        // The finding is kept where it can be seen, but doesn't count as open. That is what makes
        // it a hint.
        EXPECT_EQ(claim.findings.front().rule, "OVERCERTAINTY");
    }
    // The confirmation was given to other words, "baja" and not "cura", so from here the rule
    // counts in full.
    store::update<Claim>(context, claim.id,
                         [](Claim& stored) { stored.text = "Reducir la sal siempre cura la hipertensión"; });
    EXPECT_EQ(judged().status, ReviewStatus::REVISAR);
    EXPECT_EQ(open_rules(judged()).front(), "OVERCERTAINTY");
}

TEST_F(ClaimRulesTest, AnInterestIsDeclaredWhereItMatters)
{
    // Of the topic, "vacunas" alone is enough to ask for the disclosure and "riesgo" alone isn't.
    // The product is also the start of a common word, so "alas" mustn't be taken for it.
    store::save(context, ConflictDisclosure{.id = "i",
                                            .identity_id = "yo",
                                            .entity = "Laboratorio",
                                            .relationship = "",
                                            .products = {"Ala"},
                                            .topics = {"Vacunas y riesgo"},
                                            .statement = "Cobro de ellos."});
    const SourceRecord source = save_source("The influenza vaccine", "Adults.");
    EXPECT_EQ(open_rules(claim_with("Las vacunas funcionan muy bien", source)),
              Rules{"COI_DISCLOSURE_REQUIRED"});
    EXPECT_EQ(open_rules(claim_with("Las alas y el riesgo de la vacunación", source)), Rules());
}

}
