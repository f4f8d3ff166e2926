/*
 * Reports wording in a claim that goes further than evidence can carry, and declared interests
 * that touch the sentence. check_wording compares the folded sentence with lists of Spanish
 * phrases and, for causes alone, also looks at the design of the supporting sources; its rules
 * don't depend on each other, so one sentence may get several findings. check_interests goes
 * through the disclosures instead and looks for their products and topics in the sentence. Both
 * only add to the findings of the Examination.
 */
#include "evidence/claims/examination.h"
#include "evidence/claims/findings.h"

#include "core/text.h"
#include "evidence/review/interests.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

using enum ReviewSeverity;

// With one of these, a verb of cause is taken to describe a group or a link: "Quien camina reduce
// su riesgo" is let through.
constexpr std::string_view ASSOCIATION[] = {
    "quien ",    "quienes ",   "los que ",   "las que ",     "personas que ", "ninos que ", "mujeres que ",
    "se asocia", "se asocian", "asociacion", "se relaciona", "relacionad",    "correlacion"};
// They assert a cause whatever else the sentence says.
constexpr std::string_view STRONG_CAUSES[] = {"causa ",   "provoca",     "cura ",    "previene", "evita ",
                                              "hizo que", "es la causa", "protegio", "libro a "};
// A phrase has to be in this list to set off the rule at all; STRONG_CAUSES only lifts the excuse
// that ASSOCIATION gives. A new strong verb therefore belongs in both lists.
constexpr std::string_view CAUSES[] = {
    "causa ",    "causan ",    "provoca",   "produce ",   "producen ",    "cura ",
    "curan ",    "previene",   "previenen", "evita ",     "evitan ",      "protege",
    "reduce ",   "reducen ",   "disminuye", "disminuyen", "aumenta ",     "aumentan ",
    "elimina",   "gracias a",  "debido a",  "hace que",   "por culpa de", "es responsable de",
    "mejora ",   "mejoran ",   "empeora",   "alarga",     "acorta",       "engorda",
    "adelgaza",  "frena",      "acelera",   "sube ",      "suben ",       "baja ",
    "bajan ",    "alivia",     "salva ",    "salvan ",    "mata ",        "matan ",
    "retrasa ",  "retrasan ",  "anade ",    "anaden ",    "corrige ",     "corrigen ",
    "consigue ", "consiguen ", "ayuda a ",  "ayudan a ",  "hizo que",     "protegio",
    "libro a ",  "evito ",     "evitaron ", "debilita"};
// "La mejora fue mayor": here they are nouns.
constexpr std::string_view NOUNS[] = {"la mejora ", "una mejora ", "la causa ", "una causa "};
// Like the other lists, written without accents, since it is compared with the folded sentence. An
// accented entry would not match.
constexpr std::string_view CERTAINTY[] = {"todos los ninos",
                                          "todo el mundo",
                                          "a todos ",
                                          "para siempre",
                                          "100 %",
                                          "100%",
                                          "sin duda",
                                          "sin ninguna duda",
                                          "esta demostrado",
                                          "esta comprobado",
                                          "definitivamente",
                                          "garantiza",
                                          "garantizado",
                                          "elimina el riesgo",
                                          "todos los pacientes",
                                          "todas las personas",
                                          "en todos los casos",
                                          "es seguro que",
                                          "con total seguridad",
                                          "con seguridad",
                                          "se ha comprobado",
                                          "se ha demostrado",
                                          "poder asegurar",
                                          "cura definitiva",
                                          "infalible",
                                          "no tiene efectos secundarios",
                                          "sin efectos secundarios",
                                          "sin riesgo"};
constexpr std::string_view OFF_LABEL[] = {"off-label",           "off label",
                                          "fuera de indicacion", "fuera de ficha tecnica",
                                          "uso compasivo",       "indicacion no aprobada",
                                          "no autorizado para"};
constexpr std::string_view OFF_LABEL_CONTEXT[] = {"ficha tecnica",
                                                  "no esta aprobado",
                                                  "no aprobada",
                                                  "bajo supervision",
                                                  "consentimiento",
                                                  "evidencia limitada",
                                                  "uso fuera de indicacion requiere"};
// Only phrases that state an approval, so naming an agency is not enough.
constexpr std::string_view APPROVAL[] = {
    "aprobado por la ema",   "aprobado por la fda",   "aprobado por la aemps",
    "autorizado por la ema", "autorizado por la fda", "autorizado por la aemps",
    "aprobacion de la fda",  "aprobacion de la ema",  "indicacion aprobada"};

void check_cause(Examination& examination)
{
    const auto may_show_cause = [](const KnownSource* source) {
        using enum EvidenceType;
        const EvidenceType type = source->design;
        // An unknown design gets the benefit of the doubt only if there was text to read. Without
        // text nothing is known of the study, and it can't carry a cause.
        return type == GUIDELINE || type == SYSTEMATIC_REVIEW || type == META_ANALYSIS ||
               type == RANDOMIZED_TRIAL ||
               // An experiment, of which another rule says that nobody took part in it.
               source->is_preclinical ||
               // Nothing in its abstract speaks of mere observation.
               (type == UNKNOWN && source->has_text);
    };
    const FoldedSentence& sentence = examination.sentence;
    // The supporting sources must not be empty: none_of would be true for an empty list, and
    // front() is used below. One source that may show a cause silences the rule. With
    // observational sources only, "Quien camina reduce su riesgo" passes, but "Quien camina evita
    // infartos" is reported, since "evita " is a strong cause. The first source decides whether
    // the message speaks of an unknown design or of a missing experiment.
    if (!examination.supporting.empty() && !examination.reading->denies_effects &&
        !examination.reading->is_hedged && sentence.has(CAUSES) && !sentence.has(NOUNS) &&
        (!sentence.has(ASSOCIATION) || sentence.has(STRONG_CAUSES)) &&
        std::ranges::none_of(examination.supporting, may_show_cause))
        examination.report(
            "CAUSAL_LANGUAGE", REVIEW,
            std::string(examination.supporting.front()->design == EvidenceType::UNKNOWN ? UNKNOWN_DESIGN
                                                                                        : NO_EXPERIMENT),
            "Habla de asociación («se asocia a…») o enlaza un ensayo aleatorizado o un metaanálisis.",
            examination.supporting.front());
}

}

void check_wording(Examination& examination)
{
    check_cause(examination);
    const FoldedSentence& sentence = examination.sentence;
    constexpr std::string_view QUALIFIED[] = {"casi siempre", "no siempre", "casi nunca",
                                              "casi todos",   "de siempre", "siempre que"};
    // "¿Siempre juntos?", "quienes nunca fumaron"
    constexpr std::string_view ALWAYS[] = {"siempre", "nunca"};
    // "Siempre" and "nunca" are weaker signs than the phrases in CERTAINTY, so the past tense or a
    // question mark excuses them, but not the others. The question mark is looked for in the claim
    // as it was written, not in the folded sentence.
    const bool is_of_everybody = sentence.has(ALWAYS) && !examination.reading->tells_past &&
                                 examination.claim.text.find('?') == std::string::npos;
    if ((sentence.has(CERTAINTY) || is_of_everybody) && !sentence.has(QUALIFIED))
        examination.report("OVERCERTAINTY", REVIEW,
                           "La frase expresa una certeza absoluta que la evidencia clínica rara vez permite.",
                           "Matiza con el grado de certeza real (p. ej. «en este estudio», «en promedio»).");
    if (sentence.has(OFF_LABEL) && !sentence.has(OFF_LABEL_CONTEXT))
        examination.report("OFF_LABEL", REVIEW,
                           "Se menciona un uso fuera de indicación sin contextualizarlo.",
                           "Explica que no está en ficha técnica, con qué evidencia y bajo qué supervisión.");
    // Asks for a check whatever the sources are: no link is looked at, so a claim that already
    // cites the regulator is reported too.
    if (sentence.has(APPROVAL))
        examination.report(
            "REGULATORY_CLAIM", REVIEW, "La frase afirma una aprobación o indicación regulatoria.",
            "Compruébala en la ficha técnica o en el organismo regulador y enlaza esa fuente.");
}

void check_interests(Examination& examination)
{
    // Built once from the claim and then asked about each disclosure.
    const InterestSearch sentence(examination.claim.text);
    // Each disclosure is judged by itself, so a sentence that touches two of them gets two
    // findings.
    for (const ConflictDisclosure& interest : examination.evidence.disclosures) {
        // Products and topics are gathered into one text, so that the key terms are drawn from
        // both at once. The line break keeps the last word of one name from running into the first
        // of the next.
        std::string named;
        for (const auto* names : {&interest.products, &interest.topics})
            for (const std::string& name : *names)
                named += name + "\n";
        // Folded like the sentence it is compared with. One key term in the sentence is enough, so
        // part of a product's name will do. The views passed to has point into these terms, which
        // therefore have to be kept in a variable. If InterestSearch finds the interest too, the
        // finding is only INFO; otherwise this is the place that asks for a REVIEW.
        const auto terms = key_terms(lower_without_marks(named));
        // When it is named outright, the review asks about it once for the whole piece.
        if (examination.sentence.has(std::vector<std::string_view>(terms.begin(), terms.end())))
            examination.report(
                interest.sponsored_content ? "SPONSORED_CONTENT" : "COI_DISCLOSURE_REQUIRED",
                sentence.concerns(interest) ? INFO : REVIEW,
                fmt::format("Tienes un conflicto de intereses declarado con {} relacionado con esta frase.",
                            interest.entity),
                fmt::format("Asegúrate de que la pieza muestra la declaración: «{}».", interest.statement));
    }
}

}
