/*
 * Holds a claim against the studies it links, and reports where their drugs, outcomes, certainty
 * or people fall short of what the sentence says. The checks run in a fixed order on one
 * Examination and work together through its findings: a later check asks is_reported what an
 * earlier one has said, and then keeps silent. Up to check_condition they read the readable
 * sources together, so that one source which bears the sentence out can silence them;
 * check_passages reads each linked quote by itself. There has to be a readable source, since the
 * reports point to the first one.
 */
#include "evidence/claims/examination.h"

#include "core/text.h"
#include "domain/spanish/claims/drugs.h"
#include "domain/spanish/figures/units.h"
#include "evidence/claims/studies.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

using enum ReviewSeverity;

// Named here because the rule is both reported and asked for: check_passage keeps silent about
// caution once check_certainty has reported it.
constexpr std::string_view TENTATIVE = "TENTATIVE_SOURCE";
constexpr std::string_view NARROWER = "NARROWER_SOURCE";
// check_outcomes looks for this finding, so check_drugs has to run before it.
constexpr std::string_view OTHER_DRUG = "OTHER_DRUG";

// Sees only what has been reported so far, so its answer depends on the order of the checks.
bool is_reported(const Examination& examination, std::string_view rule)
{
    return std::ranges::find(examination.findings, rule, &ReviewFinding::rule) != examination.findings.end();
}

// What weighs so much that only a source that speaks of it can promise it. The words of the claim, those of
// the source, and what it is called.
struct HardOutcome {
    // Compared with the folded sentence, hence lower case and no accents.
    std::vector<std::string_view> claimed;
    // Wider than the words of the claim on purpose: a claim about "ictus" passes when a source
    // speaks only of a "vascular event". One of these words in one source is enough.
    std::vector<std::string_view> studied;
    // Goes into the message as it stands, so it keeps its accents. denies_cure also compares it
    // with "curaciones", and renaming that entry would switch the exception off.
    std::string_view name;
};

const std::vector<HardOutcome>& hard_outcomes()
{
    // Built at the first call and kept, so the reference that is returned stays valid.
    static const std::vector<HardOutcome> outcomes = {
        {{"infarto", "infartos ", "ataque al corazon", "ataques al corazon"},
         {"infarct", "infarto", "heart attack", "coronary event", "cardiovascular event", "vascular event",
          "eventos cardiovasculares", "coronary heart disease", "coronary death", "cardiovascular disease",
          "enfermedad cardiovascular"},
         "infartos"},
        {{"ictus", "apoplejia", "derrame cerebral", "derrames cerebrales"},
         {"stroke", "cerebrovascular", "ictus", "apoplejia", "vascular event", "cardiovascular event"},
         "ictus"},
        {{"fractura"}, {"fractur"}, "fracturas"},
        {{"muerte", "mortalidad", "muere ", "mueren ", "morir ", "alarga la vida", "alargan la vida",
          "alargar la vida", "salva vidas", "salvan vidas", "vive mas", "viven mas", "vivir mas",
          "anos de vida"},
         {"death", "mortality", "surviv", "died", "dying", "fatal", "lifespan", "longevity",
          "life expectancy", "prolonged life", "longer life", "lived", "muert", "mortalidad", "superviv",
          "fallec", "murieron", "esperanza de vida"},
         "muertes"},
        {{"ceguera", "ciego", "ciega", "perder la vista", "pierden la vista"},
         {"blind", "vision loss", "visual loss", "visual acuity", "ceguera", "agudeza visual"},
         "ceguera"},
        {{"dialisis", "fallo renal", "insuficiencia renal"},
         {"dialysis", "kidney failure", "renal failure", "end stage", "kidney disease", "dialisis",
          "insuficiencia renal"},
         "diálisis"},
        {{"ingreso", "ingresos ", "ingresar", "ingresan", "hospitaliza"},
         {"hospital", "admission", "admitted", "inpatient", "length of stay", "hospital stay", "readmi",
          // What families earn has the same name.
          "income", "ingres"},
         "ingresos"},
        {{"amputa"}, {"amputa"}, "amputaciones"},
        {{"demencia", "alzheimer"}, {"dementia", "alzheimer", "demencia"}, "demencia"},
        {{"cancer", "tumor"},
         {"cancer", "carcinoma", "tumor", "tumour", "neoplas", "malignan", "leukemi", "leukaemi", "lymphoma",
          "melanoma", "oncolog"},
         "cáncer"},
        {{"suicid"}, {"suicid"}, "suicidios"},
        {{"cura ", "curan ", "curar ", "cura definitiva"},
         {"cure ", "cured ", "cures ", "curative", "remission", "heal", "eradicat", "resolution", "clearance",
          "curacion", "curo ", "curaron ", "remision", "erradic", "recover"},
         "curaciones"},
    };
    return outcomes;
}

// "no cura" promises nothing.
bool denies_cure(const Examination& examination, const HardOutcome& outcome)
{
    constexpr std::string_view DENIED[] = {"no cura", "no lo cura", "no la cura", "no los cura",
                                           "ni cura", "ningun",     "no se cura", "tampoco cura"};
    // Only cures are let off here. "No evita muertes" still speaks of deaths, and a source has to
    // speak of them too.
    return outcome.name == "curaciones" && examination.sentence.contains(DENIED);
}

// Of words for which the dictionary knows the English ones, their absence tells something.
struct Mentions {
    // Terms that are a health matter; the others are not counted at all.
    std::size_t known = 0;
    // Of those, how many at least one readable source mentions. A term counts once, however many
    // sources have it.
    std::size_t found = 0;
    // The first term that no source mentions, or null when each was found. It points into the list
    // that was counted, which has to outlive it.
    const Term* missing = nullptr;
};

Mentions count_mentions(const Examination& examination, const std::vector<Term>& terms)
{
    Mentions mentions;
    for (const Term& term : terms) {
        // Everyday words would shift the share of found terms that check_subjects works with,
        // without telling anything about the study.
        if (!term.is_health_matter)
            continue;
        ++mentions.known;
        if (std::ranges::any_of(examination.readable,
                                [&](const KnownSource* source) { return source->passage.mentions(term); }))
            ++mentions.found;
        else if (!mentions.missing)
            mentions.missing = &term;
    }
    return mentions;
}

// What is claimed to help or to harm, and whom or what: the source has to speak of the one, and of most of
// all.
void check_subjects(Examination& examination)
{
    // With one of these the sentence itself says that something is unknown, so the silence of the
    // source does not speak against it.
    constexpr std::string_view UNKNOWN[] = {"no se sabe", "no esta claro", "falta por", "nadie ha"};
    for (const auto& [said, outcome] : examination.reading->effects) {
        // Who denies an effect may speak of what nobody has studied.
        if (said.effect == Effect::NONE || examination.sentence.has(UNKNOWN))
            continue;
        // Counted apart from the rest: if none of the outcome terms is found, that alone is
        // reported, even when the source mentions everything else in the sentence.
        const Mentions promised = count_mentions(examination, outcome);
        const Mentions all = count_mentions(examination, examination.reading->terms);
        // The outcome goes first, then the whole sentence, of which more than half has to be
        // found. With 4 known terms, 2 found give 4 <= 4 and the first missing one is reported; 3
        // found give 6 > 4 and nothing is. Without known terms 0 <= 0 holds, but missing is null
        // and the effect is passed over.
        const Term* const missing = promised.found == 0 && promised.missing ? promised.missing
                                    : all.found * 2 <= all.known            ? all.missing
                                                                            : nullptr;
        if (!missing)
            continue;
        examination.report(
            "OUTCOME_NOT_STUDIED", REVIEW,
            fmt::format("La frase habla de «{}», y el texto disponible de la fuente no dice nada de eso.",
                        written_in(examination.claim.text, *missing)),
            "Di lo que la fuente midió, o enlaza una que haya medido lo que afirmas.",
            examination.readable.front());
        // One finding is enough for the sentence; further effects would only repeat the same
        // advice.
        return;
    }
}

void check_outcomes(Examination& examination)
{
    // Of another drug the source says nothing else either.
    const bool is_of_other_drug = is_reported(examination, OTHER_DRUG);
    // Findings are only added, so an unchanged size after the loop means that the table of hard
    // outcomes had nothing to report.
    const std::size_t known = examination.findings.size();
    for (const HardOutcome& outcome : hard_outcomes())
        if (examination.sentence.has(outcome.claimed) && !denies_cure(examination, outcome) &&
            std::ranges::none_of(examination.readable,
                                 [&](const KnownSource* source) { return source->names(outcome.studied); }))
            examination.report(
                "OUTCOME_NOT_STUDIED", REVIEW,
                fmt::format("La frase habla de {}, y el texto disponible de la fuente no dice nada de eso.",
                            outcome.name),
                "Di lo que la fuente midió, o enlaza una que haya medido lo que afirmas.",
                examination.readable.front());
    // The looser comparison by dictionary comes second, and only when nothing was said yet;
    // otherwise the same gap would be reported twice under one rule.
    if (examination.findings.size() == known && !is_of_other_drug)
        check_subjects(examination);
}

// "Mejora el ánimo", of a source that says only that mood was not measured, or did not differ.
template <class Named, class Find>
bool report_denial(Examination& examination, const Named& named, std::string_view written, const Find& find)
{
    // Points to the quote inside the study of the source, so the report can cite the very
    // sentence.
    const std::string* denial = nullptr;
    const KnownSource* from = nullptr;
    // The denial is asked for first, because a source that denies something also names it, and
    // would otherwise pass as speaking of it. A source that does neither is passed over.
    for (const KnownSource* source : examination.readable)
        if (const std::string* const quote = find(source->study->denials)) {
            denial = quote;
            from = source;
        } else if (source->tells_of(named)) {
            // One source that speaks of it without denying it settles the matter, even if an
            // earlier one denied it. With several denials and no such source, the last one is
            // quoted.
            return false;
        }
    if (denial)
        examination.report(
            "DENIED_BY_SOURCE", REVIEW,
            fmt::format(
                "La fuente solo nombra «{}» para decir que no lo estudió o que no encontró diferencias.",
                written),
            fmt::format("La fuente dice: «{}» Di lo que la fuente encontró, o enlaza otra.", *denial), from);
    // Tells the caller to stop, so a sentence gets one denial at most.
    return denial != nullptr;
}

bool is_outcome(const Examination& examination, const Term& term)
{
    // Compared by word, so the term may come from another list than the outcomes of the effects.
    return std::ranges::any_of(examination.reading->effects, [&](const ClaimedEffect& claimed) {
        return std::ranges::find(claimed.outcome, term.word, &Term::word) != claimed.outcome.end();
    });
}

// With its accents.
std::string_view written_in(const Examination& examination, const Amount& time)
{
    // The time comes from the asserted ones, its wording from the amounts of the whole reading.
    // They are matched by unit and value; where none fits, the text of the time itself is used.
    const auto& amounts = examination.reading->amounts;
    const auto written = std::ranges::find_if(amounts, [&](const Amount& amount) {
        return amount.unit == time.unit && amount.value == time.value;
    });
    return written == amounts.end() ? std::string_view(time.text) : written->text;
}

void check_denials(Examination& examination)
{
    const Assertions& asserted = examination.reading->asserted;
    // Who tells figures tells what was seen, and promises nothing.
    const bool promises = !examination.reading->effects.empty() &&
                          std::ranges::all_of(examination.reading->amounts, [](const Amount& amount) {
                              // Loose amounts and days don't count as figures here. One other
                              // amount is enough to make the sentence a report of what was seen;
                              // with no amounts at all, an effect alone makes it a promise.
                              return amount.is_loose || amount.unit == "día";
                          });
    // Cites the term as the claim has it, not in its folded form.
    const auto written = [&](const Term& term) { return written_in(examination.claim.text, term); };
    // Terms, denied terms and times are tried in this order, and the first report ends the check.
    for (const Term& term : asserted.terms)
        // Who was studied is named wherever nothing was found.
        if (!is_people(term.word) && !examination.reading->denies_effects &&
            report_denial(examination, term, written(term), [&](const Denials& denials) {
                // The second argument is true only for the outcome of a promised effect. A term
                // that is merely named is asked about without it.
                return denials.of(term, promises && is_outcome(examination, term));
            }))
            return;
    // What the claim itself denies is held only against what left_open returns, not against each
    // denial. This runs even when the claim denies effects, unlike the loops before and after it.
    for (const Term& term : asserted.denied)
        if (report_denial(examination, term, written(term),
                          [&](const Denials& denials) { return denials.left_open(term); }))
            return;
    // Times are looked up like terms, so a sentence about one point in time can be met by a denial
    // for that same time.
    for (const Amount& time : asserted.times)
        if (!examination.reading->denies_effects &&
            report_denial(examination, time, written_in(examination, time),
                          [&](const Denials& denials) { return denials.of(time); }))
            return;
}

// What the source calls its own result, such as "pilot study"; nothing where it only says "may".
void report_tentative(Examination& examination, const std::string& reservation, const KnownSource* source)
{
    // An empty reservation is a case of its own: the source has no phrase to cite and only says
    // "may", so the message is worded without a quote.
    examination.report(
        TENTATIVE, REVIEW,
        reservation.empty()
            ? "La fuente solo dice que esto es posible, y la frase lo da por seguro."
            : fmt::format("La fuente presenta su resultado con reservas («{}»), y la frase lo da por seguro.",
                          reservation),
        "Dilo con la misma cautela («podría», «un estudio pequeño sugiere»).", source);
}

// The condition is cited between quotation marks, so it should be the wording of the source and
// not a folded form.
void report_narrower(Examination& examination, const std::string& condition, const KnownSource* source)
{
    examination.report(NARROWER, REVIEW,
                       fmt::format("La fuente solo estudió a «{}», y la frase no lo dice.", condition),
                       "Di a quién se estudió, o enlaza una fuente que valga para todos.", source);
}

void report_other_drug(Examination& examination, const KnownSource* source)
{
    examination.report(OTHER_DRUG, REVIEW,
                       "La frase nombra un medicamento que no aparece en el texto disponible de la fuente.",
                       "Comprueba que la fuente habla de ese medicamento, y no de otro.", source);
}

Passage read_passage(std::string_view text)
{
    // Marks go before the text is cut down to words, so that an accented word is compared in its
    // plain form.
    return Passage(claims::only_words(claims::lower_without_marks(text)));
}

void check_certainty(Examination& examination)
{
    // Who says so in the claim has done his duty, and who says that it has no effect promises none.
    if (examination.reading->is_hedged || examination.reading->denies_effects)
        return;
    // One source without reservations is enough to get past this. Otherwise the first one is
    // quoted, which stands for the others.
    if (std::ranges::all_of(examination.readable,
                            [](const KnownSource* source) { return !source->study->reservation.empty(); })) {
        const KnownSource* const source = examination.readable.front();
        report_tentative(examination, source->study->reservation, source);
        return;
    }
    // "Hubo menos reingresos" tells what was seen, and promises nothing.
    if (examination.reading->tells_past)
        return;
    // All that it says of the same outcome, it says with a "may".
    const KnownSource* hedging = nullptr;
    // Looks for results that bear out a claimed effect and share a term of its outcome; the others
    // say nothing about this sentence.
    for (const auto& [claimed, outcome] : examination.reading->effects)
        for (const KnownSource* source : examination.readable)
            for (const StudyResults::Result& result : source->study->results.effects)
                if (bears_out(result.said, claimed) && result.outcome.count(outcome) > 0) {
                    // One firm result ends the whole check, also for the other effects of the
                    // sentence. If a source says "may improve mood" in one place and "improved
                    // mood" in another, nothing is reported.
                    if (!result.said.is_hedged)
                        return;
                    // Kept and not reported at once, because a firm result may still follow in
                    // this source or the next.
                    hedging = source;
                }
    if (hedging)
        report_tentative(examination, "", hedging);
}

// The claim says nothing of those to whom the study was limited.
bool leaves_out(const Examination& examination, const std::string& condition)
{
    const Passage passage = read_passage(condition);
    // One shared term is enough: a claim that names diabetes does not leave out "patients with
    // type 2 diabetes". A condition without known words gives nothing to compare and is not held
    // against the claim.
    return passage.has_known_words() && passage.count(examination.reading->terms) == 0;
}

// What harms some may be said of all; what helps them may not. Who gives figures, or says what was, tells of
// a study and not of everybody.
bool promises_help(const Examination& examination)
{
    // One amount is enough to make it false, whatever its unit; this is stricter than the test in
    // check_denials, which lets days and loose amounts pass.
    return examination.reading->amounts.empty() && !examination.reading->tells_past &&
           std::ranges::any_of(examination.reading->effects, [](const ClaimedEffect& claimed) {
               return claimed.said.effect == Effect::BETTER;
           });
}

void check_condition(Examination& examination)
{
    const auto is_narrower = [&](const KnownSource* source) {
        return leaves_out(examination, source->study->condition);
    };
    // One source that isn't limited, or whose limits the claim names, can carry the general
    // promise. Only when each is narrower is the first one reported.
    if (promises_help(examination) && std::ranges::all_of(examination.readable, is_narrower))
        report_narrower(examination, examination.readable.front()->study->condition,
                        examination.readable.front());
}

void check_drugs(Examination& examination)
{
    // Reports the first drug that no source knows and stops, so a sentence with two such drugs
    // gets one finding.
    for (const std::string& drug : claims::drugs_in(examination.reading->folded_text))
        if (std::ranges::none_of(examination.readable, [&](const KnownSource* source) {
                // Either way will do: the drug is among those listed for the study, or the passage
                // mentions it, compared as a term with its stem and no further words.
                return claims::is_among(drug, source->study->drugs) ||
                       source->passage.mentions({drug, stem_key(drug), {}});
            })) {
            report_other_drug(examination, examination.readable.front());
            return;
        }
}

bool shares_figure(const std::vector<Figure>& figures, std::string_view quote)
{
    // Only the values are compared, so the quote may give the same number with other words around
    // it.
    const auto told = find_figures(quote, true);
    return std::ranges::any_of(figures, [&](const Figure& figure) {
        return std::ranges::find(told, figure.value, &Figure::value) != told.end();
    });
}

// Somebody has chosen this passage to speak for the sentence, so it is read by itself too.
void check_passage(Examination& examination, const std::string& quote, const KnownSource& source)
{
    const std::vector<Term>& terms = examination.reading->terms;
    // A quote passes by one shared term or one shared figure. So a passage that gives only the
    // number from the sentence still counts. A claim without terms has nothing to look for and
    // goes on to the checks below.
    if (!terms.empty() && read_passage(quote).count(terms) == 0 &&
        !shares_figure(examination.reading->figures, quote)) {
        examination.report("PASSAGE_OF_SOMETHING_ELSE", REVIEW,
                           "El extracto enlazado no habla de lo que dice la frase.",
                           "Selecciona el pasaje de la fuente que respalda la frase.", &source);
        // How cautious a passage is, or whom it is about, doesn't matter once it speaks of
        // something else.
        return;
    }
    // The source as a whole may be firm while the chosen passage is not. A plain "may" leaves the
    // reservation empty, which is why is_hedged is asked as well.
    const std::string reservation = reservation_of(quote);
    if (!is_reported(examination, TENTATIVE) && !examination.reading->is_hedged &&
        (!reservation.empty() || is_hedged(FoldedSentence(quote))))
        report_tentative(examination, reservation, &source);
    // Read from the quote and not from the study. The finding from check_condition, or from an
    // earlier passage, keeps it from being reported again.
    const std::string condition = condition_of(quote);
    if (!is_reported(examination, NARROWER) && promises_help(examination) &&
        leaves_out(examination, condition))
        report_narrower(examination, condition, &source);
}

void check_passages(Examination& examination)
{
    for (const ClaimLink& link : examination.claim.links) {
        // Both lookups have to succeed; a link whose span or source isn't among the evidence is
        // passed over, and so is one that doesn't back the claim.
        const auto span = examination.evidence.spans.find(link.evidence_span_id.value_or(""));
        const auto source = examination.evidence.sources.find(link.source_id);
        if (backs(link) && span != examination.evidence.spans.end() &&
            source != examination.evidence.sources.end())
            check_passage(examination, span->second.quote, source->second);
    }
}

}

void check_study(Examination& examination)
{
    // Has to come first: if the source is about another drug, check_outcomes leaves out its
    // comparison by dictionary.
    check_drugs(examination);
    check_outcomes(examination);
    // A denial would tell the same gap once more. NULL_RESULT_AS_EFFECT is not reported by these
    // checks, so it only counts if its rule has run before.
    if (!is_reported(examination, "OUTCOME_NOT_STUDIED") &&
        !is_reported(examination, "NULL_RESULT_AS_EFFECT"))
        check_denials(examination);
    check_certainty(examination);
    check_condition(examination);
    // Comes last, so that a passage adds only what the sources as a whole have not already brought
    // up.
    check_passages(examination);
}

}
