#include "core/text.h"
#include "privacy/detector/name_words.h"
#include "privacy/detector/number_words.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

const std::string MONTHS = R"( (?:
    enero | febrero | marzo | abril | mayo | junio | julio | agosto | septiembre | setiembre | octubre
    | noviembre | diciembre | january | february | march | april | may | june | july | august | september
    | october | november | december ) )";

// "El 17 de enero de 1935 nació en Cazorla"
bool is_born_then(std::string_view text, const Span& date)
{
    static const Pattern born_then(R"( (?i) ^ ,? \s (?: yo\s )? nac[ií] )");
    return born_then.occurs_in(after(text, date.end, 12));
}

// What the words before a date say that happened then; none when they say nothing.
const Rule* event_rule(std::string_view text, const Span& date)
{
    // "donación" and "coordinación" have "nació" in them, and "falta" has "alta".
    static const Pattern births(
        R"( (?i) \b (?: nacid | nacimiento | naci (?: [oó] | ste | eron | mos ) \b | nac[ií] \s | nace \s | born | birth | dob )
        | \b f (?: \. \s? | echa \s ) nac )");
    static const Pattern clinical_events(
        R"( (?i) \b (?: ingres | alta \b | intervenid | operad | falleci | consulta | cita
        | admitted | discharged | surgery | vist[oa] \s el | atendid | diagnosticad | [eé]xitus | defunci[oó]n | died
        | seen \s on | acudi[oó] ) )");

    static const Pattern abbreviated_birth(
        R"( \b (?: f (?: ec (?: ha )? )? \.? \s* (?: de \s+ )? n (?: ac )? \b | nac \b | (?<! \S ) n\. \s? $ ) )");
    // "y nació a las cinco cincuenta y dos, el"
    static const Pattern born_long_before(
        R"( (?i) \b nac(?: i[oó] | id[oa]s? | e ) \b (?! [^.;:\n]* \b (?: muri | mor |
        fallec | cas[oó] | oper | ingres | atend | vin | lleg | public ) ) [^.;:\n]* \b el \s $ )");
    // Nobody alive
    static const Pattern long_ago(R"( \b 1 [0-8] \d\d $ )");
    static const Pattern goes_on_long_ago(R"( (?i) ^ \s de \s mil \s (?: qui | sei | set | och ) )");
    // Of a page of the web: "Consultado el 04/02/2024"
    static const Pattern looked_up(R"( (?i) \b consultad[oa] (?: \s el )? :? \s $ )");
    if (long_ago.occurs_in(date.of(text)) || goes_on_long_ago.occurs_in(after(text, date.end, 16)))
        return nullptr;
    // "un recién nacido en París, en julio de 1921"
    static const Pattern newborn(R"( (?i) reci[eé]n \h nacid )");
    const std::string window = lower_before(text, date.start, 36);
    if ((births.occurs_in(window) && !newborn.occurs_in(window)) || abbreviated_birth.occurs_in(window) ||
        is_born_then(text, date) || born_long_before.occurs_in(before(text, date.start, 60)))
        return &rules::BIRTH_DATE;
    const bool is_clinical =
        clinical_events.occurs_in(window) && !looked_up.occurs_in(before(text, date.start, 20));
    return is_clinical ? &rules::CLINICAL_EVENT_DATE : nullptr;
}

// Day and month in either order.
bool is_plausible(std::uint32_t first, std::uint32_t second)
{
    return 1 <= first && first <= 31 && 1 <= second && (second <= 12 || (first <= 12 && second <= 31));
}

bool names_somebody(std::string_view text)
{
    return std::ranges::any_of(text::words(text), [](std::string_view word) {
        return text::is_upper_case(text::first_character(word)) && known_word(word).is_sure_name();
    });
}

// "Anselmo Torres, 30/06/1941", "Elvira Urrutia · 1/1/40": what lists give beside a name, when it is of the
// last century or in brackets.
bool stands_behind_name(std::string_view text, const Span& date)
{
    static const Pattern last_century(R"( \b 19\d\d \b | [/.-] [4-9]\d $ )");
    std::string_view said = before(text, date.start, 64);
    if (const std::size_t line = said.rfind('\n'); line != std::string_view::npos)
        said.remove_prefix(line + 1);
    return (said.ends_with('(') || last_century.occurs_in(date.of(text))) && names_somebody(said);
}

// "«Biel Sanchis, 30 de agosto de 2016», SIP …". At the end of its line it is rather a letter's day.
bool goes_with_name(std::string_view text, const Span& date)
{
    static const Pattern name(R"( \b \p{Lu} [\p{L}'-]+ (?: \h \p{Lu} [\p{L}'-]+ ){1,3} , \h $ )");
    const char next = byte_at(text, date.end);
    const std::string_view said = before(text, date.start, 48);
    const auto found = next == '\n' || next == '\0' ? std::nullopt : name.find(said);
    return found && names_somebody(found->front().of(said));
}

void find_numeric(std::string_view text, Matches& matches)
{
    static const Pattern pattern(R"( \b ( \d{1,2} ) (?: [/.-] ( \d{1,2} ) [/.-]
          | [/.\h-] (?i: ene | feb | mar | abr | may | jun | jul | ago | sep | set | oct | nov
              | dic ) \.? [/.\h-] | [/.-] (?: I{1,3} | IV | VI{0,3} | IX | XI{0,2} ) [/.-] )
          (?: \d{4} | \d{2} ) \b
        | \b (?: 19 | 20 ) \d{2} ( [-./] ) \d{2} \g3 \d{2} \b )");
    for (const Match& match : pattern.find_all(text)) {
        const bool is_in_figures = match[2].size() > 0;
        if (is_in_figures &&
            !is_plausible(to_number(match[1].of(text)).value_or(0), to_number(match[2].of(text)).value_or(0)))
            continue;
        if (touches_digit(text, match[0]))
            continue;
        const Rule* event = event_rule(text, match[0]);
        if (!event && stands_behind_name(text, match[0]))
            event = &rules::BIRTH_DATE_UNSURE;
        matches.push_back({event ? event : &rules::DATE, match[0]});
    }
}

void find_written(std::string_view text, Matches& matches)
{
    static const Pattern pattern(R"( (?i) \b \d{1,2} \s+ (?: de\s+ )? )" + MONTHS +
                                 R"( (?: \s+ (?: de | del ) \s+ \d{4} | ,? \s+ \d{4} )? \b )");
    // "May 3, 2020": looked for only where a day and a year stand, since many words begin as a month does.
    static const Pattern month_first(R"( (?i) \b )" + MONTHS +
                                     R"( \s+ \d{1,2} (?: st | nd | rd | th )? ,? \s+ \d{4} \b )");
    static const Pattern day_and_year(R"( \b \d{1,2} (?i: st | nd | rd | th )? ,? \s+ \d{4} \b )");
    std::vector<Match> dates = pattern.find_all(text);
    std::ranges::move(find_around(text, month_first, day_and_year.find_all(text), 16, 4),
                      std::back_inserter(dates));
    for (const Match& match : dates) {
        const std::string_view date = match[0].of(text);
        // "3 de mayo" alone is no personal date.
        const bool has_year = std::ranges::all_of(date.substr(date.size() - 4), text::is_digit);
        const Rule* event = event_rule(text, match[0]);
        if (!event && has_year && date.substr(date.size() - 4) >= "1900" && goes_with_name(text, match[0]))
            event = &rules::BIRTH_DATE_UNSURE;
        if (event || has_year)
            matches.push_back({event ? event : &rules::DATE_TEXT, match[0]});
    }
}

const std::string SAID_YEAR =
    R"( (?: (?: (?: mil\snovecientos | dos\smil ) \s )? (?: uno | dos | tres | cuatro | cinco
    | seis | siete | ocho | nueve | diez | once | doce | trece | catorce | quince | dieci\p{L}+ | veint\p{L}+ | (?: treinta
    | cuarenta | cincuenta | sesenta | setenta | ochenta | noventa ) (?: \s y \s \p{L}{3,6} )? ) | dos\smil ) )";

// "cumple años el", "cumplió cien años el", "cumplirá doce este viernes (", "su cumpleaños, que es el"
bool is_birthday(std::string_view text, const Span& day)
{
    static const Pattern birthday(
        R"( (?i) \b (?: cumpl(?: e | en | o | i[oó] | ir[aáeé] | ir[ií]a | ía )
            (?: (?: \s \p{L}+ | \s \d{1,3} ){1,3} \s años | (?: \s (?: \d{1,3} | y | )" +
        NUMBER_WORD + R"( ) ){1,3} )? (?: \s años )?
            | cumpleaños (?: [^.;\n]{0,24} \s es )? )
        (?: ,? \s (?: es | el | este | hoy | mañana | d[ií]a | lunes | martes | mi[eé]rcoles | jueves | viernes
            | s[aá]bado | domingo ) ){0,3} ,? \s \(? $ )");
    // "¡Feliz cumple, Fermín! Hoy, 8 de julio, cumples 80"
    static const Pattern then(R"( (?i) ^ ,? \h cumpl (?: es? | imos | en ) \h \d )");
    return birthday.occurs_in(before(text, day.start, 56)) || then.occurs_in(after(text, day.end, 16));
}

// As people say and write it: "9 de enero del 58", "3 del 5 del 88", "enero del 41", "17 de enero",
// "2-VII-1939", "catorce del seis del setenta y nueve", "el día de la Candelaria del 51". Of a birth, or with
// a year that may be one's.
void find_odd_dates(std::string_view text, Matches& matches)
{
    static const std::string YEAR =
        R"( (?: \s (?: de | del | del\saño | en )? \s? [’']? (?: \d{4} | \d{2} ) \b ) )";
    static const std::string WORDS =
        R"( (?: primero | uno | dos | tres | cuatro | cinco | seis | siete | ocho | nueve | diez | once | doce
        | trece | catorce | quince | dieci\p{L}+ | veint\p{L}+ | treinta (?: \s y \s uno )? ) )";
    static const Pattern pattern(
        R"( (?i) \b (?:
          (?: \d{1,2} \s del? \s (?: \d{1,2} \b | )" +
        MONTHS + R"( \b ) | )" + MONTHS + " \\b ) (" + YEAR + R"( )?+
        | [01]?\d [/-] (?: 19 | 20 ) \d\d \b (?! [/-] )
        | \d{1,2} / \d{1,2} \b (?! / )
        | \d{1,2} ( [-/.] ) (?-i: I{1,3} | IV | VI{0,3} | IX | XI{0,2} ) \2 (?: \d{4} | \d{2} ) \b
        | )" +
        WORDS + R"( \s del? \s (?: )" + MONTHS + " | " + WORDS +
        R"( ) ( \s del? \s (?: \d{4} | año \s pasado | )" + SAID_YEAR + R"( ) )?+ \b ) )");
    for (const Match& match : pattern.find_all(text)) {
        // "Nació en marzo" tells no day, and in "La niña, Abril, nació" it isn't even a month.
        const std::string_view date = match[0].of(text);
        if (date.find_first_of("0123456789 ") == std::string_view::npos)
            continue;
        // "31/[2/1960]", and "Apgar 9/10", where no "el" stands before it
        const char sign = byte_before(text, match[0].start);
        constexpr std::size_t LONGEST_SCORE = 5;
        const bool is_score = date.size() <= LONGEST_SCORE && date.find('/') != std::string_view::npos &&
                              !before(text, match[0].start, 3).ends_with("el ");
        if (sign == '/' || sign == '-' || is_score)
            continue;
        if (event_rule(text, match[0]) == &rules::BIRTH_DATE || is_birthday(text, match[0]))
            matches.push_back({&rules::BIRTH_DATE, match[0]});
        else if (match[3].size() > 0 || (match[1].size() > 0 && text::is_digit(text[match[0].start])))
            matches.push_back({&rules::DATE_TEXT, match[0]});
    }
}

// "nació el día de la Candelaria del 51", "es de la víspera de Santa Águeda, del cuarenta y cinco"
void find_feasts(std::string_view text, Matches& matches)
{
    static const Pattern feast(R"( (?i) \b (?: (?: el | la ) \s (?: mero \s )? )? (?:
          (?: d[ií]a | v[ií]spera | noche | lunes | martes | mi[eé]rcoles | jueves | viernes | s[aá]bado | domingo )
          \s (?: de | del ) (?: \s \p{L}+ ){1,6}? | nochebuena | nochevieja | navidad | año \s nuevo )
        ,? \s (?: de | del ) \s (?: año \s )? (?: \d{4} | [’']? \d{2} | )" +
                               SAID_YEAR + " ) \\b");
    static const Pattern birth(R"( (?i) \b (?: nac(?: i | í | e ) | cumpl | fecha ) )");
    constexpr std::size_t NEAR = 70;
    for (const Match& match : feast.find_all(text)) {
        const bool is_birth =
            birth.occurs_in(before(text, match[0].start, NEAR)) || is_born_then(text, match[0]);
        matches.push_back({is_birth ? &rules::BIRTH_DATE : &rules::DATE_TEXT, match[0]});
    }

    static const Pattern without_year(
        R"( (?i: nac (?: i[oó] | iste | [ií] | id[oa] ) | cumpl\p{L}{1,4} (?: \h años )? | dio \h a \h luz ) \h
        ( (?: el \h )? (?: mismo \h )? d[ií]a \h (?: de | que ) (?: \h (?: la | los | las | el | San | Santa | Santo | Todos ) )* \h \p{Lu}\p{L}+ ) )");
    for (const Match& match : without_year.find_all(text))
        matches.push_back({&rules::BIRTH_DATE_UNSURE, match[1]});
}

// "nacido en 1965", "es del 57"
void find_birth_years(std::string_view text, Matches& matches)
{
    static const Pattern pattern(
        R"( (?i) \b (?: (?: nacid[oa] | nac[ií] | naci[oó] | nac\.? | nacimiento | born ) \s*+ :? \s*+ (?: (?: en | in
            | el\s+año ) \s++ (?: el\s+año\s++ )? )?+
        ( (?: 19[2-9] | 20[0-9] ) \d ) | (?: nacid[oa] | nac[ií] | naci[oó] | soy | quinta | paciente | var[oó]n | mujer | hombre
            | señora? | (?: (?-i: \p{Lu}\p{Ll}+ ) | madre | padre | hij[oa] | herman[oa] | abuel[oa] | ella | él ) \s es ) \s
            (?: del | en\sel ) (?: \s año )? \s ( [’']? [2-9]\d ) ) \b (?! [/.-] \d | \s? % ) )");
    for (const Match& match : pattern.find_all(text))
        matches.push_back({&rules::BIRTH_DATE_UNSURE, match[1].size() > 0 ? match[1] : match[2]});
}

// "31 de febrero de 1960", "1/1/1900": what forms and invented patients have.
bool is_nobodys_day(std::string_view date)
{
    static const Pattern no_day(R"( (?i) (?<! \d ) (?:
          3[01] (?: \s (?: de \s )? febrero \b | [/.-] 0?2 [/.-] )
        | 31 (?: \s (?: de \s )? (?: abril | junio | sep?tiembre | noviembre ) \b | [/.-] (?: 0?[469] | 11 ) [/.-] )
        | 0?1 [/.-] 0?1 [/.-] 1900 ) )");
    return no_day.occurs_in(date);
}

// "nació el 4 de marzo a las 4:12 a. m.": when somebody was born tells the hour as well.
std::size_t end_with_hour(std::string_view text, std::size_t end)
{
    static const Pattern hour(
        R"( (?i) ^ ,? \h (?: a \h las? \h )? \d{1,2} [:.] \d\d (?! \d ) (?: \h? (?: h \b | [ap] \.? \h? m \b \.? ) )? )");
    const auto found = hour.find(after(text, end, 24));
    return found ? end + found->front().end : end;
}

}

void find_dates(std::string_view text, Matches& matches)
{
    const std::size_t others = matches.size();
    find_birth_years(text, matches);
    find_numeric(text, matches);
    find_written(text, matches);
    find_odd_dates(text, matches);
    find_feasts(text, matches);
    matches.erase(
        std::remove_if(matches.begin() + others, matches.end(),
                       [&](const DetectorMatch& match) { return is_nobodys_day(match.span.of(text)); }),
        matches.end());
    for (std::size_t date = others; date < matches.size(); ++date)
        if (matches[date].rule == &rules::BIRTH_DATE)
            matches[date].span.end = end_with_hour(text, matches[date].span.end);
}

}
