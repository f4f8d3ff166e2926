#include "core/text.h"
#include "privacy/detector/name_word.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// "calle Mayor 5" is an address, "la calle de la paz 5" and "el Camino de Santiago vi 3 cosas" are none.
bool has_proper_name(std::string_view address)
{
    static const Pattern way(
        R"( (?i) ^ (?: paseo | camino | lugar | partida | cuesta | paraje ) \h (?-i: \P{N}* \b (?! (?: de | del
        | la | las | los | el | y | e | i | da | do | dos | das | a | en | km | número ) \b ) \p{Ll} \P{N}* \d ) )");
    if (way.occurs_in(address))
        return false;
    const auto words = text::split_white_space(address);
    return text::lower(words.front()).starts_with("c/") ||
           std::any_of(words.begin() + 1, words.end(), [](std::string_view word) {
               return text::is_upper_case(text::first_character(word));
           });
}

// Where everybody may go: "la sede está en la calle Mayor 5", "Ministerio de Sanidad. Paseo del Prado, 18".
bool is_public_place(std::string_view text, std::size_t address)
{
    static const Pattern told(R"( (?i) \b (?: sede | oficinas? | museo | ministerio | congreso | charla
        | jornadas? | inscripci[oó]n | auditorio | sal[oó]n\ de\ actos | biblioteca | librer[ií]a | teatro | hotel
        | centro\ (?: c[ií]vico | cultural ) | (?: hospital | ambulatorio | centro\ de\ salud ) [^.\n]{1,50}
        (?: , | est[aá] | se\ encuentra | situad[oa] | sito ) \ en ) \b [^.\n]*+ $ )");
    // A letterhead: nothing but its name may stand between, since a patient of the hospital has a home as
    // well.
    static const Pattern letterhead(
        R"( \R \h*+ (?i: ministerio | consejer[ií]a | hospital | cl[ií]nica | centro\ de\ salud | ambulatorio
        | consultorio | farmacia | universidad | facultad | colegio | instituto | fundaci[oó]n | asociaci[oó]n
        | federaci[oó]n | sociedad | ayuntamiento | biblioteca | palacio | teatro | hotel | librer[ií]a )
        (?: \h (?: \p{Lu} [\p{L}\d.]* | de | del | la | las | los | el | y | e | i ) )*+ [\s,.(–-]{0,3} $ )");
    const std::string_view window = before(text, address, 90);
    const std::string beginning = window.size() == address ? "\n" : "";
    return told.occurs_in(before(text, address, 90)) || letterhead.occurs_in(beginning + std::string(window));
}

const std::string TOWN = "(?-i:" + NAME_WORD +
                         R"( (?: \h (?: (?: de | del | la | las | los | el | do | da ) \h ){0,2} )" +
                         NAME_WORD + "){0,3} )";

// ", Medellín" at the end of an address
const std::string LAST_TOWN = R"( (?: , \h )" + TOWN + R"( (?= \h*+ (?: [.;)] | \R | $ ) ) ) )";

// "tercero izquierda"
const std::string FLOOR =
    R"( (?: (?i: bajo | entresuelo | principal | primero | segundo | tercero | cuarto | quinto | sexto | séptimo | octavo )
    \s (?i: izquierda | derecha | centro | puerta | [A-H] \b ) ) )";

void find_spanish(std::string_view text, Matches& matches)
{
    // The blanks before the name are passed once. The name may begin with the last of them, or be nothing but
    // the last two, which is how "Calle 12 B" is found.
    static const std::string PARTICLES =
        R"( (?: de\s++ | del\s++ | de\s+la\s++ | de\s+los\s++ | de\s+las\s++ )? )";
    // No full stop that ends a sentence: "Dr. Fleming" and "S.Juan" go on, "dormir. Tomo 2" doesn't.
    static const std::string IN_NAME = R"( (?: [\p{L}0-9'ºª\ ] | \. (?! \s )
        | (?<= \b dr | \b dra | \b sta | \b sto | \b gral | \b s | \b fco | \b ntra | \b sra | \b sr | \b mª | \b cap
            | \b prof | \b av | \b avda ) \. ) )";
    static const Pattern pattern(R"( (?i)
        (?: \b (?: calle | avenida | avda\.? | av\. | plaza | pza\.? | carretera | ctra\.?
            | ronda
                 | travesía | travesia | urbanización | urbanizacion | glorieta | rambla | pasaje | bulevar
                 | urb\. | carrer | rúa | rua | praza | plaça | passeig | avinguda | travessera | camí
            | gran\s+v[ií]a | barriada | barrio | bda\.? | caserío | polígono
                 | callejón | costanilla | p\.?º | bº | pl\. ) (?! \p{L} )
          | \b c/ | (?-i: \b C\. (?=\ \p{Lu}\p{Ll} ) )
          # These are mostly no streets: "me cuesta dormir", "en el camino".
          | \b (?: paseo | camino | lugar | partida | cuesta | vereda | cañada | corral | paraje | trav\. | pje\. | lg\.
            | cº ) (?= \s++ )" + PARTICLES +
                                 R"( (?-i: \p{Lu} | \d ) ) )
        \s*+ )" + PARTICLES + R"(
        (?: (?<= v[ií]a ) | (?<= v[ií]a\ ) | )" +
                                 IN_NAME + R"( {2,48}? | (?<=\ ) )" + IN_NAME + R"( {1,47}? | (?<=\ \ ) )
        ,? \s*+ (?: n\.?[ºo°]?\s* | núm\.?\s* | numero\s+ | número\s+ )? (?: \d{1,4} | s/n\b ) (?: \s? (?: bis | [A-D] ) \b )?
        (?: ,? \s* (?: \d{1,2} \s? \.? [ºª°] (?: \s? (?: iz(?:q|da)\.? (?= , ) | d(?:ch|r)a\.? (?= , )
            | (?: izquierda | derecha | interior | exterior | [A-Z] ) \b ) )? | piso\s+\d{1,2} | portal\s+\d{1,2}
                     | esc(?:alera)?\.?\s*\w{1,3} | puerta\s+\w{1,3} | (?: pta | blq?\.? | bloque | local
            | km )\.? \s? \d{1,3} | \d{1,2} \s? - \s? \d{1,2} \b | bajo\s?[A-D]? | ático | \d{1,2} (?: n
            | r | a | è )\b | )" +
                                 FLOOR + R"(
            | (?: casa | chal[eé] | cortijo | finca | edificio | edif\. ) \s [\p{L}\d]+ (?: \s (?-i: \p{Lu} ) \p{L}+ ){0,2} ) ){0,3}
        (?: (?: [\s,.–(-]{0,3} (?: (?: izq | izda | dcha
            | der )\p{Ll}{0,6} )? [\s,.–(-]{0,3} \b \d{5} \b (?! [.,/-] \d )
            (?: [\h,–(-]{1,3} )" +
                                 TOWN + " )? ) | " + LAST_TOWN + " )?");
    // Most of a text has no number, and so no address.
    static const Pattern number(R"( [0-9]++ | \b s/n\b )");
    constexpr std::size_t LONGEST_STREET = 90;
    constexpr std::size_t LONGEST_REST = 110;
    for (const Match& match : find_around(text, pattern, number.find_all(text), LONGEST_STREET, LONGEST_REST))
        if ((has_proper_name(match[0].of(text)) || is_home(text, match[0])) &&
            !is_public_place(text, match[0].start))
            matches.push_back({&rules::ADDRESS_ES, match[0]});

    // "Mesón de Paredes 61, 2º": the floor tells that the number is a house's.
    static const Pattern with_floor(TOWN + R"( ,? \h \d{1,3} ,? \h (?: )" + FLOOR +
                                    R"( | \d{1,2} \.? [º°ª] (?: \h? (?: [A-H] \b | int\. | izq\p{L}*
        | izda | dcha | der\p{L}* ) \.? ){0,2} ) )");
    for (const Match& match : with_floor.find_all(text))
        if (!is_public_place(text, match[0].start) &&
            std::ranges::none_of(matches, [&](const auto& known) { return known.span.overlaps(match[0]); }))
            matches.push_back({&rules::ADDRESS_ES, match[0]});
}

// "apto 502", "villa 9", "Lt. 12"
const std::string UNIT =
    R"( (?: (?: ap(?: to | artamento | t )? | int(?:erior)? | torre | casa | piso | bloque | bl | oficina
        | local | m(?: an )?z(?: ana | a )?
    | l(?: o )?te? | d(?: e )?pto | villa | etapa | sector | edificio | edif | barrio | manzana | bungalow
        | chalet | calle | cuadra ) \b \.? \h? (?: n?[º°o]\.? \h? )? [\p{L}\d-]{1,12} ) )";

// "Cra 43A # 31 Sur-20, apto 502", "Calle 127 Bis No. 19-63": where streets have numbers, as in Colombia.
void find_on_grid(std::string_view text, Matches& matches)
{
    static const std::string PLACE =
        R"( \d{1,3} \h? (?: [A-Z]{1,2} \b )? (?: \h? (?: bis | sur | norte | este
            | oeste ) \b (?: \h [A-Z] \b )? )? )";
    static const Pattern pattern(
        R"( (?i) \b (?: calle | cll?\.? | carrera | [ck]ra?\.? | transv(?:ersal)?\.? | trv?\.? | tv\.?
            | diag(?:onal)?\.? | dg\.?
        | avenida | av\.? | autopista | circular ) \h )" +
        PLACE + R"( \h* (?: (?: \# | n\.?[ºo°]\.? | nro\.? )? \h* )" + PLACE +
        R"( \h? [–-] \h? \d{1,3} | (?: \# | n\.?[ºo°]\.? | nro\.? ) \h* \d{3,5} ) \b (?: [,\h]{1,3} )" +
        UNIT + " ){0,4} " + LAST_TOWN + "?");
    static const Pattern mark(R"( [0-9] \h? \p{L}{0,5} \h? [–-] \h? \d{1,3} \b | [\#º°] \h? \d )");
    for (const Match& match : find_around(text, pattern, mark.find_all(text), 50, 60))
        if (!is_public_place(text, match[0].start))
            matches.push_back({&rules::ADDRESS_ES, match[0]});
}

// "Privada Jacarandas 118", "Jr. Huáscar 455 Int. 3", "Cdla. Los Esteros mz 14 villa 9", "Mz. F Lt. 12"
void find_american(std::string_view text, Matches& matches)
{
    static const std::string STREET =
        R"( (?: calle | privada | jr\. | jir[oó]n | cdla\.? | ciudadela | colonia | col\. | cerrada | calzada
            | calz\. | blvd?\. | boulevard
        | andador | retorno | circuito | prolongaci[oó]n | prol\. | poblaci[oó]n | pobl?\. | villa | fracc\.
            | fraccionamiento | residencial | res\. | reparto
        | vereda | sector | conjunto | urb\. | barrio | pasaje | psje\. | pje\. | avenida | av\. | aldea
            | finca | bo\. | diagonal | diag\. ) )";
    static const std::string NAME =
        R"( (?: \h (?: de | del | la | las | los | el | y ) ){0,3} \h (?-i: \p{Lu} ) \p{L}* (?: \h (?: (?: de
            | del | la | las | los ) \h ){0,2} (?-i: \p{Lu} ) \p{L}+ ){0,3} )";
    static const Pattern pattern(R"( (?i) (?: \b )" + STREET + NAME + R"( (?: [,\h]{1,3} (?:
          (?: \# | n\.?[ºo°]\.? | nro\.? )? \h* (?: [A-Z]{1,2} )?\d{1,5} (?: - \d{1,4} )? \b (?: \h (?: calle
              | avenida ) \b )? | )" +
                                 UNIT + " | (?: (?: esq\\.? | entre ) )" + NAME + " | " + STREET + NAME +
                                 " ) ){1,5} " + LAST_TOWN + R"( ? | \b m(?: an )?z(?: ana
            | a )? \.? \h? [\p{L}\d]{1,3} ,? \h l(?: o )?te? \.? \h? \d{1,3} (?: , \h (?: A\.H\. | AA\.HH\.
            | )" + STREET + ")?" +
                                 NAME + "){0,2} )");
    // Most numbers count what follows them.
    static const Pattern mark(
        R"( (?<! 19\d | 20\d ) [0-9] \b (?! \h \p{Ll}{2} | [.,]\d ) | \b (?i: vereda | finca | esq ) \b )");
    for (const Match& match : find_around(text, pattern, mark.find_all(text), 90, 90))
        if (!is_public_place(text, match[0].start))
            matches.push_back({&rules::ADDRESS_ES, match[0]});
}

// "Domicilio: …" and whatever follows, when a number is in it: no list has the streets of every country.
void find_labelled(std::string_view text, Matches& matches)
{
    static const Pattern pattern(
        R"( (?i) \b (?: domicilio | direcci[oó]n | residencia ) (?: \s (?: de\sresidencia | conocido
            | particular | actual | habitual
        | completa | familiar ) )? \h*+ : \h*+ ( (?: (?! \h \p{L}{1,15} \h* : ) (?: [^\n.:;] | (?<= \b av
            | \b res | \b urb | \b col | \b jr | \b mz | \b lt | \b no | \b n | \b tte | \b cnel | \b gral
            | \b avda | \b pje | \b esq | \b bo
        | \b nº | \b apto | \b int | \b dpto | \b a | \b h | \b psje | \b sta | \b dr | \b cdla
            | \b c ) \. ) ){6,110}+ ) )");
    static const Pattern number(R"( \d | \b s/n \b )");
    for (const Match& match : pattern.find_all(text))
        if (number.occurs_in(match[1].of(text)) && !is_public_place(text, match[1].start))
            matches.push_back({&rules::ADDRESS_ES, match[1]});
}

// "Vive en Los Aromos 0455": a name and a number are a house where somebody lives.
void find_homes(std::string_view text, Matches& matches)
{
    static const Pattern pattern(
        R"( (?i) \b (?: viv(?: e | o | en | imos | ía ) | resid\p{L}+ | domiciliad[oa] ) \s en \s ( (?-i: )" +
        TOWN + R"( ) ,? \h (?: n[º°]\.? \h? )? \d{1,5} \b (?! \h \p{L}{3} | [.,]\d ) (?: , \h )" + TOWN +
        ")? )");
    for (const Match& match : pattern.find_all(text))
        matches.push_back({&rules::ADDRESS_ES, match[1]});
}

// Where houses have no number, as in Costa Rica: "200 metros sur de la iglesia, casa verde"
void find_by_distance(std::string_view text, Matches& matches)
{
    static const Pattern pattern(
        R"( (?i) (?<! \d ) [0-9]{2,3} \h (?: metros | mts?\.? | m ) \h (?: al \h )? (?: norte | sur | este
            | oeste ) \h del? \h [^.,;\n]{3,40}+
        (?: , \h (?: casa | port[oó]n | mano | contiguo | frente ) \h [^.,;\n]{2,30}+ )* )");
    for (const Match& match : pattern.find_all(text))
        matches.push_back({&rules::ADDRESS_ES, match[0]});
}

void find_english(std::string_view text, Matches& matches)
{
    static const Pattern pattern(R"( (?<! \d ) [0-9]{1,5} \s+ (?: [A-Z][a-z]+ \s ){1,3}
        (?: Street | St\.? | Avenue | Ave\.? | Road | Rd\.? | Boulevard | Blvd\.? | Lane | Ln\.? | Drive | Dr\.?
          | Court | Ct\.? | Way | Place | Pl\.? ) \b
        (?: ,? \s* (?: Apt | Apartment | Suite | Unit | \# ) \.? \s* \w{1,5} )? )");
    for (const Match& match : pattern.find_all(text))
        matches.push_back({&rules::ADDRESS_EN, match[0]});
}

void find_postcodes(std::string_view text, Matches& matches)
{
    static const Pattern pattern(R"( (?i) \b
        (?: c\.?\s?p\.? | código\ postal | codigo\ postal | zip(?:\ code)? | postcode )
        \s*+ (?: : \s*+ )? \d{5} \b )");
    for (const Match& match : pattern.find_all(text))
        matches.push_back({&rules::POSTCODE, match[0]});
}

}

void find_addresses(std::string_view text, Matches& matches)
{
    find_spanish(text, matches);
    find_on_grid(text, matches);
    find_american(text, matches);
    find_labelled(text, matches);
    find_homes(text, matches);
    find_by_distance(text, matches);
    find_english(text, matches);
    find_postcodes(text, matches);
}

}
