#include "core/text.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/words.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// "45 años" is an age when what stands before says so: "Mujer de", "tiene", "Varón,". Returns where the age
// begins, or none for a duration.
std::optional<std::size_t> start_of_spanish_age(std::string_view text, std::size_t number, bool in_years)
{
    static const Pattern person(
        R"( (?i) \b (?: paciente | var[oó]n | mujer | hombre | niñ[oa] | lactante | neonato
        | beb[eé] | reci[eé]n\s+nacid[oa] | adolescente | joven | chic[oa] | ancian[oa] | señora? | gestante
        | embarazada | enferm[oa] | usuari[oa] | hij[oa] | madre | padre | abuel[oa] | herman[oa] | marido
        | espos[oa] | niet[oa] | ti[oa] ) \b )");
    static const Pattern verb(
        R"( (?i) \b ( tiene | ten[ií]a | cumple | cumpli[oó] | cumplidos | con ) \s+ $ )");
    static const Pattern of(R"( (?i) (?: ( \p{L}+ ) [\s,]* )? \b ( de ) \s+ $ )");
    static const WordList duration_words(R"(
        media plazo antes mediana periodo estudio despues promedio duracion programa garantia
        seguimiento tratamiento ensayo supervivencia evolucion intervalo experiencia antiguedad tras
        durante fue son mas es menos)");

    std::string_view context = before(text, number, 64);
    if (const auto end = context.find_last_of(".!?;\n"); end != std::string_view::npos)
        context.remove_prefix(end + 1);
    const bool about_person = person.occurs_in(context);

    if (const auto match = verb.find(context)) {
        const bool is_with = text::lower((*match)[1].of(context)) == "con";
        return about_person || (in_years && !is_with) ? std::optional(number) : std::nullopt;
    }
    if (!about_person)
        return std::nullopt;
    if (const auto match = of.find(context)) {
        if (duration_words.contains((*match)[1].of(context)))
            return std::nullopt;
        return number - context.size() + (*match)[2].start;
    }
    const std::string_view said = text::trim(context);
    const bool is_apposition = said.ends_with(',') || said.ends_with(':') || said.ends_with('(');
    return in_years && is_apposition ? std::optional(number) : std::nullopt;
}

std::optional<Span> age_with_unit(std::string_view text, const Match& match, std::string_view unit)
{
    static const Pattern of_age(R"( (?i) ^ \s+ (?: de\s+edad | of\s+age ) \b )");
    static const Pattern old(R"( (?i) ^ [\s-]+ old \b )");
    static const Pattern duration(R"( (?i) ^ \s+ (?: de\s+ (?: seguimiento | tratamiento | evoluci[oó]n
            | duraci[oó]n | experiencia | antig[uü]edad | supervivencia | rehabilitaci[oó]n | terapia | estudio
            | ejercicio | observaci[oó]n | ingreso | baja | retraso | espera ) \b
        | despu[eé]s\b | antes\b | m[aá]s\s+tarde\b | atr[aá]s\b ) )");
    static constexpr std::string_view english_units[] = {"day", "week", "month", "year"};

    const auto [start, end] = match[0];
    const std::string_view rest = text.substr(end);
    if (const auto phrase = of_age.find(rest))
        return Span{start, end + phrase->front().end};
    if (unit == "yo" || unit == "y/o")
        return match[0];
    if (std::ranges::any_of(english_units, [&](std::string_view word) { return unit.starts_with(word); })) {
        const auto phrase = old.find(rest);
        return phrase ? std::optional(Span{start, end + phrase->front().end}) : std::nullopt;
    }
    if (duration.occurs_in(rest))
        return std::nullopt;
    const auto age_start = start_of_spanish_age(text, start, unit.starts_with('a'));
    return age_start ? std::optional(Span{*age_start, end}) : std::nullopt;
}

void add_age(const Span& span, std::uint32_t age, Matches& matches)
{
    if (1 <= age && age <= 120)
        matches.push_back({age <= 89 ? &rules::AGE : &rules::AGE_OVER_89, span});
}

}

void find_ages(std::string_view text, Matches& matches)
{
    static const Pattern with_unit(
        R"( (?i) \b ( \d{1,3} ) [\s-]* ( años | año | meses | mes | semanas | semana | días
        | día | years? | months? | weeks? | days? | y/o | yo ) \b )");
    static const Pattern labelled(
        R"( (?i) \b (?: edad | age ) \s*+ (?: (?: : | de | of ) \s*+ )? ( \d{1,3} ) \b )");

    std::vector<Span> ages;
    for (const Match& match : with_unit.find_all(text)) {
        const std::string unit = text::lower(match[2].of(text));
        const auto age = age_with_unit(text, match, unit);
        if (!age)
            continue;
        ages.push_back(*age);
        const std::uint32_t number = to_number(match[1].of(text)).value_or(0);
        // A hundred months are no great age.
        const bool in_years = unit.starts_with('a') || unit.starts_with('y');
        add_age(*age, in_years ? number : std::min(number, 89U), matches);
    }

    auto known = ages.begin();
    for (const Match& match : labelled.find_all(text)) {
        known = std::find_if(known, ages.end(), [&](const Span& age) { return age.end > match[0].start; });
        if (known == ages.end() || !known->overlaps(match[0]))
            add_age(match[0], to_number(match[1].of(text)).value_or(0), matches);
    }
}

}
