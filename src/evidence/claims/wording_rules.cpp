#include "evidence/claims/examination.h"

#include "core/text.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

using enum ReviewSeverity;

constexpr std::string_view ASSOCIATION[] = {"se asocia",    "se asocian", "asociacion",
                                            "se relaciona", "relacionad", "correlacion"};
// They assert a cause whatever else the sentence says.
constexpr std::string_view STRONG_CAUSES[] = {"causa ", "provoca", "cura ", "previene", "evita "};
constexpr std::string_view CAUSES[] = {
    "causa ",  "causan ",   "provoca",   "produce ",   "producen ",    "cura ",
    "curan ",  "previene",  "previenen", "evita ",     "evitan ",      "protege",
    "reduce ", "reducen ",  "disminuye", "disminuyen", "aumenta ",     "aumentan ",
    "elimina", "gracias a", "debido a",  "hace que",   "por culpa de", "es responsable de",
    "mejora ", "mejoran ",  "empeora"};
constexpr std::string_view CERTAINTY[] = {"siempre",
                                          "nunca",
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
constexpr std::string_view APPROVAL[] = {
    "aprobado por la ema",   "aprobado por la fda",   "aprobado por la aemps",
    "autorizado por la ema", "autorizado por la fda", "autorizado por la aemps",
    "aprobacion de la fda",  "aprobacion de la ema",  "indicacion aprobada"};
constexpr std::string_view EFFECTS[] = {"mejora",  "reduce",   "disminuye", "aumenta",
                                        "eficaz",  "efectiv",  "benefici",  "previene",
                                        "protege", "funciona", "logra",     "consigue"};
constexpr std::string_view NEGATIONS[] = {"no ", "ni ", "sin ", "ningun"};
constexpr std::string_view PEOPLE[] = {"paciente", "persona", "humano",  "mujer", "hombre",
                                       "nino",     "adulto",  "mayores", "gente"};
constexpr std::string_view PRECLINICAL[] = {"raton", "rata", "animal", "in vitro", "celula"};
constexpr std::string_view CHILDREN[] = {"ninos",    "ninas",        "pediatric",
                                         "infantil", "adolescentes", "lactantes"};
constexpr std::string_view PREGNANCY[] = {"embarazadas", "embarazo", "gestantes"};
constexpr std::string_view OLDER_PEOPLE[] = {"ancianos", "personas mayores", "mayores de 65", "tercera edad"};

void check_cause(Examination& examination)
{
    const auto may_show_cause = [](const KnownSource* source) {
        using enum EvidenceType;
        const EvidenceType type = source->record.evidence_type;
        return type == GUIDELINE || type == SYSTEMATIC_REVIEW || type == META_ANALYSIS ||
               type == RANDOMIZED_TRIAL;
    };
    const FoldedSentence& sentence = examination.sentence;
    if (!examination.supporting.empty() && sentence.has(CAUSES) &&
        (!sentence.has(ASSOCIATION) || sentence.has(STRONG_CAUSES)) &&
        std::ranges::none_of(examination.supporting, may_show_cause))
        examination.report(
            "CAUSAL_LANGUAGE", REVIEW,
            "La frase afirma causa y efecto, pero la fuente enlazada es observacional o no experimental.",
            "Habla de asociación («se asocia a…») o enlaza un ensayo aleatorizado o un metaanálisis.",
            examination.supporting.front());
}

// «¿Y si bebes alcohol?» speaks of nobody's baby.
bool speaks_of_babies(std::string_view claim)
{
    const std::string lower = text::lower(claim);
    return std::ranges::any_of(text::words(lower),
                               [](std::string_view word) { return word == "bebé" || word == "bebés"; });
}

void check_populations(Examination& examination)
{
    const FoldedSentence& sentence = examination.sentence;
    const std::tuple<Population, std::string_view, bool> populations[] = {
        {Population::CHILDREN, "población pediátrica",
         sentence.has(CHILDREN) || speaks_of_babies(examination.claim.text)},
        {Population::PREGNANCY, "embarazo", sentence.has(PREGNANCY)},
        {Population::OLDER_PEOPLE, "personas mayores", sentence.has(OLDER_PEOPLE)},
    };
    for (const auto& [population, label, is_claimed] : populations)
        if (is_claimed && std::ranges::none_of(examination.readable, [&](const KnownSource* source) {
                return source->populations.contains(population);
            }))
            examination.report("POPULATION_EXTRAPOLATION", REVIEW,
                               fmt::format("La frase habla de {}, pero el texto disponible de la fuente no "
                                           "menciona esa población.",
                                           label),
                               "Ajusta la población a la del estudio o enlaza una fuente adecuada.",
                               examination.readable.front());
}

// Whether a sentence of a source speaks about what is claimed.
bool is_related(const Passage& passage, const std::vector<Term>& terms)
{
    constexpr std::size_t FEWEST_TERMS = 2;
    return passage.count(terms) >= FEWEST_TERMS;
}

void check_effect(Examination& examination, const std::vector<Term>& terms)
{
    const FoldedSentence& sentence = examination.sentence;
    if (sentence.has(EFFECTS) && !sentence.has(NEGATIONS) &&
        std::ranges::any_of(examination.readable, [&](const KnownSource* source) {
            return std::ranges::any_of(source->null_results,
                                       [&](const Passage& passage) { return is_related(passage, terms); });
        }))
        examination.report(
            "NULL_RESULT_AS_EFFECT", REVIEW,
            "La fuente describe un resultado sin diferencias significativas relacionado con esta frase.",
            "Comprueba que no presentas como efecto un resultado no significativo.",
            examination.readable.front());

    const Effect claimed = effect_in(examination.claim.text);
    if (claimed == Effect::UNSAID)
        return;
    const KnownSource* contrary = nullptr;
    for (const KnownSource* source : examination.readable)
        for (const KnownSource::Result& result : source->results) {
            if (!is_related(result.passage, terms))
                continue;
            if (result.effect == claimed)
                return;
            if (result.effect != Effect::NONE)
                contrary = source;
        }
    if (contrary)
        examination.report("OPPOSITE_EFFECT", REVIEW,
                           "La fuente parece describir el efecto contrario al que afirma la frase.",
                           "Comprueba en la fuente en qué sentido va el efecto y corrige la frase si hace "
                           "falta.",
                           contrary);
}

}

void check_wording(Examination& examination)
{
    check_cause(examination);
    const FoldedSentence& sentence = examination.sentence;
    if (sentence.has(CERTAINTY))
        examination.report("OVERCERTAINTY", REVIEW,
                           "La frase expresa una certeza absoluta que la evidencia clínica rara vez permite.",
                           "Matiza con el grado de certeza real (p. ej. «en este estudio», «en promedio»).");
    if (sentence.has(OFF_LABEL) && !sentence.has(OFF_LABEL_CONTEXT))
        examination.report("OFF_LABEL", REVIEW,
                           "Se menciona un uso fuera de indicación sin contextualizarlo.",
                           "Explica que no está en ficha técnica, con qué evidencia y bajo qué supervisión.");
    if (sentence.has(APPROVAL))
        examination.report(
            "REGULATORY_CLAIM", REVIEW, "La frase afirma una aprobación o indicación regulatoria.",
            "Compruébala en la ficha técnica o en el organismo regulador y enlaza esa fuente.");
}

void check_meaning(Examination& examination)
{
    if (examination.readable.empty())
        return;
    const auto terms = terms_of(examination.claim.text);
    check_effect(examination, terms);

    const FoldedSentence& sentence = examination.sentence;
    if (std::ranges::all_of(examination.readable, &KnownSource::is_preclinical) &&
        (sentence.has(PEOPLE) || !sentence.has(PRECLINICAL)))
        examination.report(
            "EXTRAPOLATION", REVIEW, "La fuente es un estudio en animales o in vitro y la frase no lo dice.",
            "Indica que son datos preclínicos y no los traslades a personas.", examination.readable.front());
    check_populations(examination);

    examination.shares_terms = std::ranges::any_of(examination.readable, [&](const KnownSource* source) {
        return std::ranges::any_of(terms, [&](const Term& term) { return source->passage.mentions(term); });
    });
    constexpr std::size_t MANY_TERMS = 3;
    if (!examination.shares_terms && terms.size() >= MANY_TERMS && !examination.figures_confirmed)
        examination.report("LOW_CONCORDANCE", REVIEW,
                           "Ningún término clave de la frase aparece en el título o el resumen de la fuente "
                           "(comprobación léxica orientativa).",
                           "Comprueba que has enlazado la fuente correcta.", examination.readable.front());
    if (!examination.has_fulltext())
        examination.report("ABSTRACT_ONLY", INFO,
                           "Comprobado solo contra título y resumen: la lectura completa no se ha realizado.",
                           {}, examination.readable.front());
}

void check_interests(Examination& examination)
{
    for (const ConflictDisclosure& interest : examination.evidence.disclosures) {
        std::string named;
        for (const auto* names : {&interest.products, &interest.topics})
            for (const std::string& name : *names)
                named += name + "\n";
        const auto terms = key_terms(folded(named));
        if (examination.sentence.has(std::vector<std::string_view>(terms.begin(), terms.end())))
            examination.report(
                interest.sponsored_content ? "SPONSORED_CONTENT" : "COI_DISCLOSURE_REQUIRED", REVIEW,
                fmt::format("Tienes un conflicto de intereses declarado con {} relacionado con esta frase.",
                            interest.entity),
                fmt::format("Asegúrate de que la pieza muestra la declaración: «{}».", interest.statement));
    }
}

}
