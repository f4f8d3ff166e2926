#include "evidence/claims/examination.h"

#include "core/text.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

using enum ReviewSeverity;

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

// That something rises or falls is no subject of its own.
std::vector<Term> subjects_of(std::vector<Term> terms)
{
    std::erase_if(terms, [](const Term& term) {
        return std::ranges::any_of(
            MEASURES, [&](Measure measure) { return effect_in(term.word, measure) != Effect::UNSAID; });
    });
    return terms;
}

// Two of the subjects, or one of at most three.
bool speaks_of(const Passage& passage, const std::vector<Term>& subjects)
{
    constexpr std::size_t FEW = 3;
    const std::size_t shared = passage.count(subjects);
    return shared > 1 || (shared == 1 && subjects.size() <= FEW);
}

// What the results say that speak about the claim: as the claim says, if one of them does.
std::pair<Effect, const KnownSource*> nearest_result(const Examination& examination, Measure measure,
                                                     Effect claimed, const std::vector<Term>& subjects)
{
    std::pair<Effect, const KnownSource*> nearest = {Effect::UNSAID, nullptr};
    for (const KnownSource* source : examination.readable)
        for (const KnownSource::Result& result : source->results)
            if (result.measure == measure && speaks_of(result.passage, subjects) &&
                nearest.first != claimed &&
                (nearest.first == Effect::UNSAID || result.effect != Effect::NONE))
                nearest = {result.effect, source};
    return nearest;
}

void check_effect(Examination& examination, const std::vector<Term>& terms)
{
    constexpr std::size_t FEWEST_TERMS = 2;
    const FoldedSentence& sentence = examination.sentence;
    bool is_null_result = sentence.has(EFFECTS) && !sentence.has(NEGATIONS) &&
                          std::ranges::any_of(examination.readable, [&](const KnownSource* source) {
                              return std::ranges::any_of(source->null_results, [&](const Passage& passage) {
                                  return passage.count(terms) >= FEWEST_TERMS;
                              });
                          });
    const auto subjects = subjects_of(terms);
    const KnownSource* opposite = nullptr;
    for (const Measure measure : MEASURES) {
        const Effect claimed = effect_in(examination.claim.text, measure);
        if (claimed == Effect::UNSAID)
            continue;
        const auto [result, source] = nearest_result(examination, measure, claimed, subjects);
        if (result == Effect::NONE && claimed != Effect::NONE)
            is_null_result = true;
        else if (result != Effect::UNSAID && result != claimed)
            opposite = source;
    }
    if (is_null_result)
        examination.report(
            "NULL_RESULT_AS_EFFECT", REVIEW,
            "La fuente describe un resultado sin diferencias significativas relacionado con esta frase.",
            "Comprueba que no presentas como efecto un resultado no significativo.",
            examination.readable.front());
    if (opposite)
        examination.report("OPPOSITE_EFFECT", REVIEW,
                           "La fuente parece describir el efecto contrario al que afirma la frase.",
                           "Comprueba en la fuente en qué sentido va el efecto y corrige la frase si hace "
                           "falta.",
                           opposite);
}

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

}
