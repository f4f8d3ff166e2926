#include "core/text.h"
#include "privacy/detector/address_reader.h"
#include "privacy/detector/name_words.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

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
        R"( (?: \R | [.:;] \h ) \h*+ (?i: ministerio | consejer[ií]a | hospital | cl[ií]nica | centro\ de\ salud | ambulatorio
        | consultorio | farmacia | universidad | facultad | colegio | instituto | fundaci[oó]n | asociaci[oó]n
        | federaci[oó]n | sociedad | ayuntamiento | biblioteca | palacio | teatro | hotel | librer[ií]a )
        (?: \h (?: \p{Lu} [\p{L}\d.]* | de | del | la | las | los | el | y | e | i ) )*+ [\s,.(–-]{0,3} $ )");
    // "Titular: Clínica Fuentes, S.L., CIF B-87114520. Domicilio: …"
    static const Pattern company(R"( \b (?: S\.\h?[LAC]\. | S\.?A\.?S\.? | S\.?R\.?L\b | CIF | C\.I\.F\. | NIT
        | (?i: registro\ mercantil | raz[oó]n\ social ) ) [^\n]*+ $ )");
    // What examples are given
    static const Pattern invented(
        R"( (?i) ^ (?: \p{L}+ \h (?: de \h (?: la \h )? )? )? (?: falsa | inventada | ficticia | imaginaria )
        \b )");
    const std::string_view window = before(text, address, 90);
    const std::string beginning = window.size() == address ? "\n" : "";
    return invented.occurs_in(after(text, address, 40)) || told.occurs_in(window) ||
           company.occurs_in(before(text, address, 200)) ||
           letterhead.occurs_in(beginning + std::string(window));
}

void find_told(std::string_view text, const std::vector<AddressToken>& tokens, Matches& matches)
{
    // "la carrera solidaria del 8 de noviembre"
    static const Pattern month(
        R"( (?i) ^ \h de \h (?: enero | febrero | marzo | abril | mayo | junio | julio | agosto
        | sep?tiembre | octubre | noviembre | diciembre ) \b )");
    for (const auto& [span, is_sure] : read_addresses(text, tokens)) {
        const bool is_known = is_sure || is_home(text, span);
        // "Omeprazol 20"
        const bool is_of_thing = !is_known && known_word(text::words(span.of(text)).front()).is_no_name;
        if (!is_of_thing && !is_public_place(text, span.start) && !month.occurs_in(after(text, span.end, 16)))
            matches.push_back({is_known ? &rules::ADDRESS_ES : &rules::ADDRESS_JUDGED, span});
    }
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

// "en la calle Arenal, justo encima de la farmacia, en el número 12"
void find_parted(std::string_view text, Matches& matches)
{
    static const Pattern pattern(
        R"( (?i) \b (?: calle | avenida | plaza | paseo | camino | ronda | rambla | carrer | r[uú]a | kalea ) \h
        (?: (?: de | del | la | las | los | el ) \h ){0,2} (?-i: \p{Lu} ) [^.;:\n\d]{2,80}?
        \b en \h el \h (?: n[uú]mero | n[º.]{1,2} | portal | bloque )? \h*+ (?: \d{1,4} \b (?! \h (?: de \h \p{L} | % ) )
            (?: , \h [^.,;\n]{0,12} \d? [º.ªo]* \h? (?: [A-F] \b | izquierda | derecha | izq | dcha ) )? ) )");
    for (const Match& match : pattern.find_all(text))
        if (!is_public_place(text, match[0].start))
            matches.push_back({&rules::ADDRESS_ES, match[0]});
}

// "Joaquín Requena 1847, apto. 302", "la pensión de Belgrano al 900", "Gloria, la del 5.º C": streets that
// are only called by name, and homes by their floor
void find_by_number(std::string_view text, Matches& matches)
{
    static const Pattern mark(
        R"( [0-9] (?: , \h [adiptuADIPTU] \p{L}{2} | (?<= \h al \h \d | \h al \h \d\d ) 00 \b
        | (?<= \b del \h \d | \b del \h \d\d ) \.? [ºª°] ) )");
    static const Pattern in_house(
        R"( \b \p{Lu} [\pL.]+ (?: \h (?: de \h | del \h | la \h | los \h )* \p{Lu} [\pL.]+ ){0,3}
        \h \d{2,5} , \h (?i: ap[ta]?r?to | apt | d(?:e)?pto | piso | int | unidad | timbre ) \.? \h [\dA-Z]{1,5} \b )");
    static const Pattern by_hundred(
        R"( (?<= \b en \h | \b por \h | \b a \h | \b de \h | \b calle \h ) (?! \d )
        \pL{4,14} (?: \h \pL{3,14} )? \h al \h \d{1,2} 00 \b
            (?! [.,]? \d | \h? (?: % | [mµ]?[gl] \b | euros | pesos ) )
        | (?<= \b del \h ) \d{1,2} \.? [ºª°] \.? \h [A-H] \b )");
    constexpr std::size_t LONGEST = 60;
    const auto marks = mark.find_all(text);
    for (const Match& match : find_around(text, in_house, marks, LONGEST, LONGEST))
        matches.push_back({&rules::ADDRESS_ES, match[0]});
    for (const Match& match : find_around(text, by_hundred, marks, LONGEST, LONGEST))
        matches.push_back({&rules::ADDRESS_JUDGED, match[0]});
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
    const std::vector<AddressToken> tokens = read_address_tokens(text);
    const std::size_t before = matches.size();
    find_told(text, tokens, matches);
    for (std::size_t told = before; told < matches.size(); ++told) {
        Span& span = matches[told].span;
        span = {start_with_way(text, tokens, span.start), end_with_way(text, tokens, span.end)};
    }
    for (Span way : read_ways(text, tokens)) {
        way.start = start_with_way(text, tokens, way.start);
        const auto is_part = [&](const DetectorMatch& match) { return match.span.overlaps(way); };
        if (std::none_of(matches.begin() + before, matches.end(), is_part) &&
            !is_public_place(text, way.start))
            matches.push_back({&rules::ADDRESS_JUDGED, way});
    }
    find_labelled(text, matches);
    find_by_distance(text, matches);
    find_parted(text, matches);
    find_by_number(text, matches);
    find_english(text, matches);
    find_postcodes(text, matches);
}

}
