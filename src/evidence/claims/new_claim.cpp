/*
 * Builds a fresh claim from a sentence and picks out with patterns the parts of a study it names
 * in Spanish. new_claim passes the sentence through extract_structure, which tidies the blanks and
 * runs one pattern per part through first_match. A part that isn't found stays empty, and that is
 * no error.
 */
#include "evidence/claims/new_claim.h"

#include "core/id.h"
#include "core/pattern.h"
#include "core/text.h"
#include "core/time.h"

namespace vellamor::evidence
{

namespace
{

std::optional<std::string> first_match(const Pattern& pattern, std::string_view sentence)
{
    // The patterns run up to the next punctuation mark and may take a blank with them: "en adultos
    // mayores (n=20)" first gives "en adultos mayores " and loses the last blank here. A match
    // made of these marks alone counts as none.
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

ClaimStructure extract_structure(std::string_view text)
{
    // The patterns are static, so they are built once, on the first call.
    static const Pattern population(
        R"((?i)\ben[ ](?:los[ ]|las[ ])?(?:pacientes|personas|mujeres|hombres|niños|niñas|adultos|mayores|adolescentes|embarazadas)[^,.;:()]{0,70})");
    static const Pattern comparator(
        R"((?i)\b(?:frente[ ]a|comparad[oa]s?[ ]con|en[ ]comparación[ ]con|versus|vs\.?)\s[^,.;:()]{2,60})");
    static const Pattern absolute_effect(
        R"((?i)(?:-?\d+(?:[.,]\d+)?\s*puntos[ ]porcentuales|reducción[ ]absoluta[^,.;()]{0,40}|-?\d+(?:[.,]\d+)?\s*mm[ ]?Hg|NNT[^,.;()]{0,20}))");
    // The abbreviations RR, HR and OR must be in capitals, although the rest ignores case, and a
    // number has to follow: "RR 0,75" is taken whole.
    static const Pattern relative_effect(
        R"((?i)(?:riesgo[ ]relativo|hazard[ ]ratio|odds[ ]ratio|razón[ ]de[ ](?:tasas|riesgos|probabilidades)|(?-i:\b(?:RR|HR|OR)\b))[^,;()]{0,25}\d+(?:[.,]\d+)?|reducción[ ]relativa[^,.;()]{0,40})");
    // Only times in digits are found: "a las 12 semanas" is, "durante seis meses" isn't.
    static const Pattern timeframe(
        R"((?i)\b(?:a|en|durante|tras|después[ ]de)[ ](?:los[ ]|las[ ])?\d+(?:[.,]\d+)?[ ](?:días|semanas|meses|años))");
    static const Pattern uncertainty(
        R"((?i)(?:IC[ ](?:del[ ]|al[ ])?95[ ]?%[^.;)]{0,40}|intervalo[ ]de[ ]confianza[^.;)]{0,50}|p[ ]?[<=>][ ]?0?[.,]\d+))");
    // The patterns know one kind of blank.
    const std::string visible = text::visible(text);
    const std::string sentence = text::join(text::split_white_space(visible), " ");
    // No pattern looks for the intervention or the outcome, so both stay empty.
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
    // Read once, so that both times of a new claim are equal.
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
