#include "evidence/claims/examination.h"

#include "core/text.h"

#include <algorithm>
#include <ranges>

namespace vellamor::evidence
{

namespace
{

using enum ReviewSeverity;

constexpr std::string_view EFFECTS[] = {"mejora",  "reduce",   "disminuye", "aumenta",
                                        "eficaz",  "efectiv",  "benefici",  "previene",
                                        "protege", "funciona", "logra",     "consigue"};
constexpr std::string_view NEGATIONS[] = {"no ", "ni ", "sin ", "ningun"};
constexpr std::string_view PRECLINICAL[] = {"peces", "cobaya",      "moscas",   "gusanos",        "cerdos",
                                            "monos", "laboratorio", "roedor",   "tubo de ensayo", "raton",
                                            "rata",  "animal",      "in vitro", "celula"};
constexpr std::string_view ASSOCIATION[] = {"se asocia", "se relaciona"};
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

bool is_known(const std::vector<Term>& outcome)
{
    return std::ranges::any_of(outcome, [](const Term& term) { return term.is_health_matter; });
}

// What the sources say of the same outcome.
struct Answer {
    bool agrees = false;
    const KnownSource* opposite = nullptr;
    const KnownSource* null_result = nullptr;
};

Answer answer_to(const Examination& examination, const ClaimedEffect& effect)
{
    const auto& [claimed, outcome] = effect;
    Answer answer;
    for (const KnownSource* source : examination.readable) {
        // "There was no significant difference" speaks of every outcome, unless there is one elsewhere.
        const bool has_effects = std::ranges::any_of(source->results, [&](const KnownSource::Result& result) {
            return result.said.effect == claimed.effect && claimed.effect != Effect::NONE;
        });
        for (const KnownSource::Result& result : source->results) {
            const bool is_null = result.said.effect == Effect::NONE;
            const bool is_general = is_null && result.said.is_general && !has_effects;
            if (result.outcome.count(outcome) == 0 && !is_general)
                continue;
            if (bears_out(result.said, claimed))
                answer.agrees = true;
            // Whether more of it is good, only a known word tells; and who speaks of too little and who of
            // enough may both be right.
            else if (!is_null && ((!is_known(outcome) && !(result.said.is_judged && claimed.is_judged)) ||
                                  result.said.is_inverted != claimed.is_inverted))
                continue;
            else
                (is_null ? answer.null_result : answer.opposite) = source;
        }
    }
    return answer;
}

// "Quienes duermen de lado", "los bebés que comparten habitación": the source may have told it of the others.
bool compares_groups(const Examination& examination)
{
    const auto words = text::words(examination.reading->folded_text);
    constexpr std::size_t REACH = 4;
    return !words.empty() && (words[0].starts_with("quien") ||
                              std::ranges::find(words | std::views::take(REACH), std::string_view("que")) !=
                                  (words | std::views::take(REACH)).end() ||
                              examination.sentence.has(ASSOCIATION));
}

void check_effect(Examination& examination)
{
    constexpr std::size_t FEWEST_TERMS = 2;
    const FoldedSentence& sentence = examination.sentence;
    const KnownSource* null_result = nullptr;
    const KnownSource* opposite = nullptr;
    bool agrees = false;
    for (const ClaimedEffect& claimed : examination.reading->effects) {
        const Answer answer = answer_to(examination, claimed);
        agrees |= answer.agrees;
        if (answer.agrees)
            continue;
        if (answer.null_result)
            null_result = answer.null_result;
        else if (answer.opposite)
            opposite = answer.opposite;
    }
    if (!agrees && !null_result && sentence.has(EFFECTS) && !sentence.has(NEGATIONS))
        for (const KnownSource* source : examination.readable)
            if (std::ranges::any_of(source->null_results, [&](const Passage& passage) {
                    return passage.count(examination.reading->terms) >= FEWEST_TERMS;
                }))
                null_result = source;
    if (null_result)
        examination.report(
            "NULL_RESULT_AS_EFFECT", REVIEW,
            "La fuente describe un resultado sin diferencias significativas relacionado con esta frase.",
            "Comprueba que no presentas como efecto un resultado no significativo.",
            examination.readable.front());
    if (opposite && !compares_groups(examination))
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
    const std::vector<Term>& terms = examination.reading->terms;
    check_effect(examination);

    const FoldedSentence& sentence = examination.sentence;
    if (std::ranges::all_of(examination.readable, &KnownSource::is_preclinical) && !sentence.has(PRECLINICAL))
        examination.report(
            "EXTRAPOLATION", REVIEW, "La fuente es un estudio en animales o in vitro y la frase no lo dice.",
            "Indica que son datos preclínicos y no los traslades a personas.", examination.readable.front());
    check_populations(examination);
    check_study(examination);

    examination.shares_terms = std::ranges::any_of(examination.readable, [&](const KnownSource* source) {
        return std::ranges::any_of(terms, [&](const Term& term) { return source->passage.mentions(term); });
    });
    // That a word is missing tells nothing if nobody knows what English calls it.
    constexpr std::size_t MANY_TERMS = 3;
    const auto is_translated = [](const Term& term) { return !term.meanings.empty(); };
    const auto is_matter = [](const Term& term) { return term.is_health_matter; };
    const bool says_something = terms.size() >= MANY_TERMS ? std::ranges::any_of(terms, is_translated)
                                                           : std::ranges::any_of(terms, is_matter);
    if (!examination.shares_terms && says_something && !examination.figures_confirmed &&
        !examination.amounts_confirmed)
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
