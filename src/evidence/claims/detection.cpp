/*
 * Decides by word lists and figures whether a Spanish sentence claims something and of what kind,
 * and draws from its text the details that a pattern can recognize. classify_sentence() folds the
 * sentence once and tries its tests in a fixed order, where the first hit decides. new_claim()
 * takes the kind it is given and fills the structure through extract_structure(); the claim it
 * returns has no owner yet and has not been judged.
 */
#include "evidence/claims/detection.h"

#include "core/id.h"
#include "core/pattern.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/figures/figures.h"
#include "evidence/claims/phrases.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

// The blanks around short words keep them from matching inside longer ones. The lists are written
// without accents because they are compared with a folded sentence.
constexpr std::string_view STATISTICS[] = {
    " de cada ",       " veces ",      " doble ",    " mitad ", " triple ",
    "riesgo relativo", "hazard ratio", "odds ratio", " ic 95",  "intervalo de confianza",
    " nnt ",           "p <",          "p<",         "p =",     "estadisticamente"};
constexpr std::string_view OPINIONS[] = {"creo que",  "en mi opinion",        "a mi juicio",
                                         "me parece", "pienso que",           "personalmente",
                                         "opino",     "desde mi experiencia", "yo diria"};
constexpr std::string_view RECOMMENDATIONS[] = {"se recomienda", "recomiendo",
                                                "recomendamos",  "recomendable",
                                                "deberia",       "deberian",
                                                " debe ",        " deben ",
                                                "hay que",       "conviene",
                                                "aconsej",       "es preferible",
                                                "esta indicado", "esta contraindicado",
                                                "no se debe",    "no deben",
                                                "consulta a tu", "acude a"};
// Stems catch a word in several forms: "reduc" stands in "reduce", "reducir" and "reduccion".
constexpr std::string_view CLAIM_WORDS[] = {
    "reduc",      "disminu",       "aument",      "increment",   "mejor",   "empeor",   "previen",
    "evita",      "causa",         "provoc",      "produce",     "cura",    "protege",  "duplica",
    "triplica",   "asocia",        "relacion",    "eficaz",      "efectiv", "benefici", "riesgo",
    "mortalidad", "supervivencia", "incidencia",  "prevalencia", "efecto",  "diagnost", "tratamiento",
    "sintoma",    "complicacion",  "probabilidad"};
constexpr std::string_view HEDGES[] = {"sugiere",    "sugieren",      "podria",         "podrian",
                                       "parece que", "probablemente", "es posible que", "esto significa",
                                       "indica que", "apunta a",      "cabe pensar"};

// A pattern may run on into a blank before it stops, so the edges are trimmed. A match of nothing
// but separators counts as none.
std::optional<std::string> first_match(const Pattern& pattern, std::string_view sentence)
{
    constexpr std::string_view AROUND = ",. ;";
    const auto match = pattern.find(sentence);
    if (!match)
        return std::nullopt;
    const std::string_view found = match->front().of(sentence);
    const std::size_t start = found.find_first_not_of(AROUND);
    return start == found.npos
               ? std::nullopt
               : std::optional(std::string(found.substr(start, found.find_last_not_of(AROUND) + 1 - start)));
}

}

// The order settles what fits several lists: "Creo que reduce el riesgo un 20 %" is an OPINION in
// spite of its figure. An empty result means that the sentence makes no claim.
std::optional<ClaimKind> classify_sentence(std::string_view sentence)
{
    // Words are counted by white space, so "Cura el 90%" has three and is passed over despite its
    // figure.
    constexpr std::size_t FEWEST_WORDS = 4;
    if (text::split_white_space(sentence).size() < FEWEST_WORDS)
        return std::nullopt;
    const FoldedSentence folded(sentence);
    if (folded.contains(OPINIONS))
        return ClaimKind::OPINION;
    if (folded.contains(RECOMMENDATIONS))
        return ClaimKind::RECOMMENDATION;
    const auto figures = find_figures(sentence, false);
    // Years alone are no statistic, and a sentence without figures passes all_of() as well. Any
    // other figure makes it FACTUAL at once, so a question mark or a hedge no longer matters.
    if (!std::ranges::all_of(figures, is_year) || folded.contains(STATISTICS))
        return ClaimKind::FACTUAL;
    if (!folded.contains(CLAIM_WORDS) || text::trim(sentence).ends_with('?'))
        return std::nullopt;
    // "Probablemente reduce el dolor" gets this far by "reduc" and becomes an INTERPRETATION by
    // "probablemente".
    return folded.contains(HEDGES) ? ClaimKind::INTERPRETATION : ClaimKind::FACTUAL;
}

// Each field takes the first match of its pattern, so a second group or effect in the same text is
// not recorded.
ClaimStructure extract_structure(std::string_view text)
{
    // What follows the group is taken up to the next punctuation mark, or for 70 characters at
    // most.
    static const Pattern population(
        R"((?i)\ben[ ](?:los[ ]|las[ ])?(?:pacientes|personas|mujeres|hombres|niños|niñas|adultos|mayores|adolescentes|embarazadas)[^,.;:()]{0,70})");
    static const Pattern comparator(
        R"((?i)\b(?:frente[ ]a|comparad[oa]s?[ ]con|en[ ]comparación[ ]con|versus|vs\.?)\s[^,.;:()]{2,60})");
    static const Pattern absolute_effect(
        R"((?i)(?:-?\d+(?:[.,]\d+)?\s*puntos[ ]porcentuales|reducción[ ]absoluta[^,.;()]{0,40}|-?\d+(?:[.,]\d+)?\s*mm[ ]?Hg|NNT[^,.;()]{0,20}))");
    // The abbreviations count only in capitals, and a ratio needs a number close behind it: "RR
    // 0,75" is taken whole, a bare "riesgo relativo" is not.
    static const Pattern relative_effect(
        R"((?i)(?:riesgo[ ]relativo|hazard[ ]ratio|odds[ ]ratio|razón[ ]de[ ](?:tasas|riesgos|probabilidades)|(?-i:\b(?:RR|HR|OR)\b))[^,;()]{0,25}\d+(?:[.,]\d+)?|reducción[ ]relativa[^,.;()]{0,40})");
    // Only digits count: "durante 8 semanas" is found, "durante dos meses" is not.
    static const Pattern timeframe(
        R"((?i)\b(?:a|en|durante|tras|después[ ]de)[ ](?:los[ ]|las[ ])?\d+(?:[.,]\d+)?[ ](?:días|semanas|meses|años))");
    static const Pattern uncertainty(
        R"((?i)(?:IC[ ](?:del[ ]|al[ ])?95[ ]?%[^.;)]{0,40}|intervalo[ ]de[ ]confianza[^.;)]{0,50}|p[ ]?[<=>][ ]?0?[.,]\d+))");
    // The patterns know one kind of blank.
    const std::string visible = text::visible(text);
    const std::string sentence = text::join(text::split_white_space(visible), " ");
    // No pattern looks for the intervention or the outcome, so both start empty.
    return {.population = first_match(population, sentence),
            .intervention = {},
            .comparator = first_match(comparator, sentence),
            .outcome = {},
            .absolute_effect = first_match(absolute_effect, sentence),
            .relative_effect = first_match(relative_effect, sentence),
            .timeframe = first_match(timeframe, sentence),
            .uncertainty = first_match(uncertainty, sentence)};
}

Claim new_claim(std::string_view sentence, ClaimKind kind)
{
    // One reading of the clock serves both times, so a new claim doesn't look changed since it was
    // made.
    const std::string now = now_rfc3339();
    Claim claim = {.id = new_id(),
                   .text = std::string(sentence),
                   .kind = kind,
                   .structure = extract_structure(sentence),
                   .evidence_type = EvidenceType::UNKNOWN,
                   .status = ReviewStatus::NO_EVALUADO,
                   .validation_level = ValidationLevel::NONE,
                   .created_at = now,
                   .updated_at = now};
    return claim;
}

}
