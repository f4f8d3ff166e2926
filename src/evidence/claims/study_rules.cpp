#include "evidence/claims/examination.h"

#include "core/text.h"
#include "evidence/claims/studies.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

using enum ReviewSeverity;

// What weighs so much that only a source that speaks of it can promise it. The words of the claim, those of
// the source, and what it is called.
struct HardOutcome {
    std::vector<std::string_view> claimed;
    std::vector<std::string_view> studied;
    std::string_view name;
};

const std::vector<HardOutcome>& hard_outcomes()
{
    static const std::vector<HardOutcome> outcomes = {
        {{"infarto", "infartos ", "ataque al corazon", "ataques al corazon"},
         {"infarct", "infarto", "heart attack", "coronary event", "cardiovascular event", "vascular event",
          "eventos cardiovasculares", "coronary heart disease", "coronary death"},
         "infartos"},
        {{"ictus", "apoplejia", "derrame cerebral", "derrames cerebrales"},
         {"stroke", "cerebrovascular", "ictus", "apoplejia", "vascular event", "cardiovascular event"},
         "ictus"},
        {{"fractura"}, {"fractur"}, "fracturas"},
        {{"muerte", "mortalidad", "muere ", "mueren ", "morir ", "alarga la vida", "alargan la vida",
          "alargar la vida", "salva vidas", "salvan vidas", "vive mas", "viven mas", "vivir mas",
          "anos de vida"},
         {"death", "mortality", "surviv", "died", "dying", "fatal", "lifespan", "longevity",
          "life expectancy", "lived", "muert", "mortalidad", "superviv", "fallec", "murieron",
          "esperanza de vida"},
         "muertes"},
        {{"ceguera", "ciego", "ciega", "perder la vista", "pierden la vista"},
         {"blind", "vision loss", "visual loss", "visual acuity", "ceguera", "agudeza visual"},
         "ceguera"},
        {{"dialisis", "fallo renal", "insuficiencia renal"},
         {"dialysis", "kidney failure", "renal failure", "end stage", "kidney disease", "dialisis",
          "insuficiencia renal"},
         "diálisis"},
        {{"ingreso", "ingresos ", "ingresar", "ingresan", "hospitaliza"},
         {"hospital", "admission", "admitted", "inpatient", "ingres"},
         "ingresos"},
        {{"amputa"}, {"amputa"}, "amputaciones"},
        {{"demencia", "alzheimer"}, {"dementia", "alzheimer", "demencia"}, "demencia"},
        {{"cancer", "tumor"},
         {"cancer", "carcinoma", "tumor", "tumour", "neoplas", "malignan", "leukemi", "leukaemi", "lymphoma",
          "melanoma", "oncolog"},
         "cáncer"},
        {{"suicid"}, {"suicid"}, "suicidios"},
        {{"cura ", "curan ", "curar ", "cura definitiva"},
         {"cure ", "cured ", "cures ", "curative", "remission", "eradicat", "resolution", "clearance",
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
    return outcome.name == "curaciones" && examination.sentence.contains(DENIED);
}

void check_outcomes(Examination& examination)
{
    for (const HardOutcome& outcome : hard_outcomes())
        if (examination.sentence.has(outcome.claimed) && !denies_cure(examination, outcome) &&
            std::ranges::none_of(examination.readable,
                                 [&](const KnownSource* source) { return source->names(outcome.studied); }))
            examination.report(
                "OUTCOME_NOT_STUDIED", REVIEW,
                fmt::format("La frase habla de {}, y el texto disponible de la fuente no los menciona.",
                            outcome.name),
                "Di lo que la fuente midió, o enlaza una que haya medido lo que afirmas.",
                examination.readable.front());
}

// Who says so in the claim has done his duty.
void check_certainty(Examination& examination)
{
    if (is_hedged(examination.claim.text))
        return;
    const auto reserved = std::ranges::find_if(
        examination.readable, [](const KnownSource* source) { return !source->reservation.empty(); });
    if (std::ranges::all_of(examination.readable,
                            [](const KnownSource* source) { return !source->reservation.empty(); })) {
        examination.report(
            "TENTATIVE_SOURCE", REVIEW,
            fmt::format("La fuente presenta su resultado con reservas («{}»), y la frase lo da por seguro.",
                        (*reserved)->reservation),
            "Dilo con la misma cautela («podría», «un estudio pequeño sugiere»).", *reserved);
        return;
    }
    // What it says of the same outcome, all with a "may".
    const KnownSource* hedging = nullptr;
    for (const SaidEffect& claimed : effects_in(examination.claim.text)) {
        const auto outcome = terms_of(claimed.outcome);
        for (const KnownSource* source : examination.readable)
            for (const KnownSource::Result& result : source->results)
                if (result.effect == claimed.effect && result.outcome.count(outcome) > 0) {
                    if (!result.is_hedged)
                        return;
                    hedging = source;
                }
    }
    if (hedging)
        examination.report("TENTATIVE_SOURCE", REVIEW,
                           "La fuente solo dice que esto es posible, y la frase lo da por seguro.",
                           "Dilo con la misma cautela («podría», «un estudio pequeño sugiere»).", hedging);
}

void check_condition(Examination& examination, const std::vector<Term>& terms)
{
    const KnownSource* narrow = nullptr;
    for (const KnownSource* source : examination.readable) {
        if (source->condition.empty() ||
            Passage(claims::only_words(claims::folded(source->condition))).count(terms) > 0)
            return;
        narrow = source;
    }
    if (narrow)
        examination.report(
            "NARROWER_SOURCE", REVIEW,
            fmt::format("La fuente solo estudió a «{}», y la frase no lo dice.", narrow->condition),
            "Di a quién se estudió, o enlaza una fuente que valga para todos.", narrow);
}

void check_drugs(Examination& examination)
{
    for (const std::string& drug : drugs_in(claims::folded(examination.claim.text))) {
        const KnownSource* other = nullptr;
        for (const KnownSource* source : examination.readable) {
            if (is_among(drug, source->drugs) || source->passage.mentions({drug, stem_key(drug), {}})) {
                other = nullptr;
                break;
            }
            other = source;
        }
        if (other)
            examination.report(
                "OTHER_DRUG", REVIEW,
                "La frase nombra un medicamento que no aparece en el texto disponible de la fuente.",
                "Comprueba que la fuente habla de ese medicamento, y no de otro.", other);
    }
}

}

void check_study(Examination& examination)
{
    const auto terms = terms_of(examination.claim.text);
    check_outcomes(examination);
    check_certainty(examination);
    check_condition(examination, terms);
    check_drugs(examination);
}

}
