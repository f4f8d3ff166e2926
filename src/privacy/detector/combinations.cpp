#include "privacy/detector/name_word.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/rules.h"

#include <algorithm>
#include <set>

namespace vellamor::privacy
{

namespace
{

// The kinds of quasi-identifiers in one sentence and where they stand.
struct QuasiIdentifiers {
    int kinds = 0;
    std::set<Span> parts;

    void add_kind(const std::vector<Span>& found)
    {
        kinds += !found.empty();
        parts.insert(found.begin(), found.end());
    }
};

std::vector<Span> spans_of(const Pattern& pattern, std::string_view text, const Span& sentence, int group = 0)
{
    std::vector<Span> spans;
    for (const Match& match : pattern.find_all(sentence.of(text)))
        spans.push_back({sentence.start + match[group].start, sentence.start + match[group].end});
    return spans;
}

QuasiIdentifiers quasi_identifiers(std::string_view text, const Span& sentence, const Matches& kept)
{
    static const Pattern residence(
        R"( \b (?i: vecin[oa]\s+de | natural\s+de | residente\s+en | domiciliad[oa]\s+en
        | procedente\s+de | vive\s+en | reside\s+en | lives\s+in | resident\s+of | living\s+in
        | from\s+the\s+(?:town|village)\s+of ) \s+ ( )" +
        NAME_WORD + R"( (?: \s+ (?: de\s+la\s+ | del\s+ | de\s+ )? )" + NAME_WORD + " ){0,3} )");
    static const Pattern occupation(R"( (?i) \b (?: de\s+profesi[oó]n | profesi[oó]n\s*: | trabaja\s+como
        | trabajadora?\s+de | empleado\s+de | empleada\s+de | works\s+as\s+an? | occupation\s*: )
        \s+ \p{L}+ (?: \s+ (?: de | del | en ) \s+ \p{L}+ )? )");
    static const Pattern care_centre(
        R"( \b (?: Hospital | Clínica | Clinica | Centro\s+de\s+Salud | Ambulatorio
        | Residencia | Complejo\s+Hospitalario | Consultorio )
        (?: \s++ (?: de\s+los | del | de | la | el | General | Universitario | Universitaria | Clínico | Clinico
                  | Comarcal | Provincial | Infantil | Materno ) )* \s++ )" +
        NAME_WORD + R"( (?: \s+ )" + NAME_WORD + " ){0,3}");

    std::vector<Span> ages;
    std::vector<Span> dates;
    std::vector<Span> care = spans_of(care_centre, text, sentence);
    const auto starts_before = [](const DetectorMatch& match, std::size_t position) {
        return match.span.start < position;
    };
    for (auto match = std::lower_bound(kept.begin(), kept.end(), sentence.start, starts_before);
         match != kept.end() && match->span.end <= sentence.end; ++match) {
        if (match->rule == &rules::AGE || match->rule == &rules::AGE_OVER_89)
            ages.push_back(match->span);
        else if (match->rule->category == PrivacyCategory::AGE_OR_DATE)
            dates.push_back(match->span);
        else if (match->rule->name == rules::BED_ROOM.name)
            care.push_back(match->span);
    }

    QuasiIdentifiers found;
    for (const auto& kind :
         {ages, dates, care, spans_of(residence, text, sentence, 1), spans_of(occupation, text, sentence)})
        found.add_kind(kind);
    return found;
}

// "La única veterinaria de Sedano", "solo hay una farmacéutica, la de Valdeprados": a trade and a place that
// only one person has. Who needs no name is told by these alone.
void find_only_ones(std::string_view text, Matches& combinations)
{
    static const std::string TRADE =
        R"( (?: \p{L}{3,} (?: er[oa] | or | ora | ist[ao] | ista | ic[oa] | ari[oa] | ent[ea] | og[oa]
        | tr[oa]s? | tec[oa] ) | cura | monja | alcalde(?:sa)? | jueza? | piloto | guardia | chef ) )";
    static const std::string PLACE =
        R"( \h (?: de | en | del ) \h (?: (?: la | el | los | las ) \h )? ( )" + NAME_WORD +
        R"( (?: \h (?: (?: de | del | la | las | los | el ) \h ){0,2} )" + NAME_WORD + "){0,3} )";
    static const Pattern pattern(
        R"( \b ( (?i: únic[oa] (?: \h mujer | \h hombre )? \h | solo\h hay\h una? \h ) )" + TRADE +
        R"( (?: \h \p{Ll}+ )? ) (?: ,\h (?: la | el ) )? )" + PLACE);
    // Of a country or a continent, many know who it was.
    static const Pattern wide(
        R"( ^ (?: España | Europa | Latinoamérica | América | México | Francia | Italia | Alemania | Estados
        | Argentina | Colombia | Chile | Perú | Historia | Medicina | Sanidad | Hospital | Universidad | Nobel | Oscar ) )");
    for (const Match& match : pattern.find_all(text))
        if (!wide.occurs_in(match[2].of(text)))
            combinations.push_back({&rules::QUASI_IDENTIFIERS_3, match[0], {match[1], match[2]}});
}

}

Matches find_combinations(std::string_view text, const Matches& kept)
{
    static const Pattern sentences(R"( [^.!?\n]+ [.!?]? )");
    static const Pattern person(
        R"( (?i) \b (?: var[oó]n | mujer | hombre | niñ[oa] | paciente | lactante | adolescente
        | ancian[oa] | gestante | embarazada | male | female | woman | man | boy | girl | patient
            | infant ) \b )");

    Matches combinations;
    find_only_ones(text, combinations);
    for (const Match& sentence : sentences.find_all(text)) {
        if (!person.occurs_in(sentence[0].of(text)))
            continue;
        const auto [kinds, parts] = quasi_identifiers(text, sentence[0], kept);
        if (kinds < 2)
            continue;
        const auto last = std::ranges::max(parts, {}, &Span::end);
        combinations.push_back({kinds == 2 ? &rules::QUASI_IDENTIFIERS_2 : &rules::QUASI_IDENTIFIERS_3,
                                {parts.begin()->start, last.end},
                                {parts.begin(), parts.end()}});
    }
    return combinations;
}

}
