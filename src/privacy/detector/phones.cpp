#include "core/text.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/phone_words.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/spread_digits.h"
#include "privacy/detector/surroundings.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// One blank, dot or dash between groups of digits. Word and the web put blanks and dashes that don't break.
const std::string GAP = R"( [\ \x{A0}\x{2002}-\x{200A}\x{202F}.·\x{2010}-\x{2013}-] )";

// A landline that is offered to everybody: "Información toxicológica: 915 620 420".
bool is_offered(std::string_view text, const Span& number)
{
    static const Pattern offer(
        R"( (?i) \b (?: centralita | cita\ previa | (?: pedir | para )\ citas? | informaci[oó]n | m[aá]s\ info
        | inscripci[oó]n(?:es)? | reservas? | prensa | agencia | ministerio | l[ií]nea | emergencias
            | ayuntamiento | asociaci[oó]n | secretar[ií]a | instituto | farmacia | cruz\ roja
        | oficina | tel[eé]fonos?\ (?: [uú]til(?:es)? | gratuitos? | de\ la\ esperanza ) | servicio\ t[eé]cnico | interesad[oa]s | ll[aá]manos
        | (?: tel[eé]fono | l[ií]nea )\ (?: contra | de\ (?: informaci[oó]n | atenci[oó]n | ayuda | urgencias | citas? | la\ consulta )) | comercial ) \b [^.\n]*+ $ )");
    static const Pattern extension(R"( (?i) ^ [\h,(·]* ext )");
    return text[number.start] != '+' && (((text[number.start] == '8' || text[number.start] == '9') &&
                                          extension.occurs_in(after(text, number.end, 8))) ||
                                         offer.occurs_in(before(text, number.start, 80)));
}

// 900, 902, 803 …, and 0800 or 1-800 in America: lines of companies and services, which belong to nobody.
bool is_service_line(std::string_view number)
{
    static const Pattern service(
        R"( ^ (?: (?: (?: \+ | 00 ) \h* 34 [^\d]* )? [89] 0 \d | [01]{1,2} [\h-]? 800 ) )");
    return service.occurs_in(number);
}

void find_international(std::string_view text, Matches& matches)
{
    static const Pattern pattern(
        R"( (?: \+ | (?<! [\d.,] | \d \h | \b [A-Z]{4} \h ) \b 00 ) \d{1,3} (?: \) )?+ )" + GAP +
        "? (?: \\( \\d{1,4} \\) " + GAP + "? )? \\d{1,4} (?: " + GAP + "? \\d{2,4} ){1,4} \\b");
    for (const Match& match : pattern.find_all(text)) {
        const auto digits = std::ranges::count_if(match[0].of(text), text::is_digit);
        if (9 <= digits && digits <= 15 && !touches_digit(text, match[0]) &&
            !is_service_line(match[0].of(text)))
            matches.push_back({&rules::PHONE_INTL, match[0]});
    }
}

// Nine digits that are part of something else: a longer number, a formula, an identifier of the literature.
bool is_part_of_more(std::string_view text, const Span& number)
{
    static constexpr std::string_view references[] = {"isbn", "issn", "doi", "pmid", "nct", "ref."};
    return touches_digit(text, number) ||
           std::string_view(",-./=_").find(byte_before(text, number.start)) != std::string_view::npos ||
           (byte_at(text, number.end) == '-' && text::is_digit(byte_at(text, number.end + 1))) ||
           contains_any(lower_before(text, number.start, 12), references);
}

// A round number, or one that a word follows, rather counts something.
bool looks_like_amount(std::string_view text, const Span& number)
{
    if (number.of(text).ends_with("000"))
        return true;
    const std::string window = lower_after(text, number.end, 16);
    const std::string_view next = text::trim(window);
    return text::is_letter(text::first_character(next)) && !next.starts_with("ext");
}

const Rule* spanish_phone(std::string_view text, const Span& number)
{
    static constexpr std::string_view units[] = {
        "célula", "celula",     "habitante", "persona",     "euro",      "dosis",    "unidades", "copias",
        "ui",     "mg",         "ml",        "kg",          "pacientes", "casos",    "cells",    "people",
        "doses",  "reproducci", "visita",    "visualizaci", "seguidor",  "descarga", "vidas"};
    if (is_part_of_more(text, number) || is_service_line(number.of(text)) || is_offered(text, number))
        return nullptr;
    if (is_called_phone(text, number.start))
        return &rules::PHONE_ES_LABELLED;
    if (std::ranges::all_of(number.of(text), text::is_digit))
        return &rules::PHONE_ES_BARE;
    if (looks_like_amount(text, number) && contains_any(lower_after(text, number.end, 16), units))
        return nullptr;
    return &rules::PHONE_ES;
}

void find_spanish(std::string_view text, Matches& matches)
{
    static const Pattern pattern("\\b [6789] \\d{2} (?: " + GAP +
                                 "? \\d{3} ){2} \\b | \\b [6789] \\d{2} (?: " + GAP +
                                 "? \\d{2} ){3} \\b | \\b [6789] \\d (?: " + GAP + "? \\d{3} ){2} " + GAP +
                                 "? \\d \\b | \\b [89] \\d " + GAP + " \\d{3} (?: " + GAP +
                                 " \\d{2} ){2} \\b (?! " + GAP + " \\d{2} \\b )");
    const Rule* last = nullptr;
    std::size_t last_end = 0;
    for (const Match& match : pattern.find_all(text)) {
        // "600123456/601234567" are two.
        const bool is_second = last && match[0].start == last_end + 1 && byte_at(text, last_end) == '/';
        last = is_second ? last : spanish_phone(text, match[0]);
        last_end = match[0].end;
        if (last)
            matches.push_back({last, match[0]});
    }
}

// Nine figures that count or measure: a row of a table, somebody's scores, "9 8 7 6 5 4 3 2 1".
bool is_row_of_figures(std::string_view text, const Span& row)
{
    static const Pattern measure(
        R"( (?i) \b (?: puntua | punto | nota | calific | escala | ítem | item | valor
        | resultado | respuesta | serie | secuencia | dígito | eva\b | dolor | test | score | marcador | cuenta | pregunta
        | grupo | media | datos | frecuencia | dosis | cifra | fila | columna | día | sesi | semana ) [^\n]*+ $ )");
    static const Pattern above(R"( \d (?: [\h.,;|-]++ \d++ ){4,}+ [^\d\n]*+ \n [^\d\n]*+ $ )");
    static const Pattern below(R"( ^ [^\d\n]*+ \n [^\d\n]*+ \d++ (?: [\h.,;|-]++ \d++ ){4} )");
    constexpr std::size_t NEAR = 80;
    std::string figures(row.of(text));
    std::erase_if(figures, [](char byte) { return !text::is_digit(byte); });
    return figures == "987654321" || measure.occurs_in(before(text, row.start, NEAR)) ||
           above.occurs_in(before(text, row.start, NEAR)) || below.occurs_in(after(text, row.end, NEAR));
}

// "móvil del padre:", "llámame al"
const std::string& phone_label()
{
    static const std::string label = R"( (?i) \b (?: (?: )" + phone_words() +
                                     R"( ) \.? | (?: llam\p{L}+ | escrib\p{L}+ ) \s al? )
        (?: \s (?: es | el | la | al | de | del | mi | su | nº | contacto | casa | trabajo | particular | personal
            | fijo | m[oó]vil | padre | madre | hij[oa] | herman[oa] | marido | mujer | espos[oa] | pareja | abuel[oa]
            | niet[oa] | t[ií][oa] | sobrin[oa] | cuidadora? | vecin[oa] | familia | familiar | paciente ) \b ){0,5}+
        [\s.:–-]{0,3} )";
    return label;
}

// What calls itself a phone number may stand in any groups, and on two lines of a subtitle: "6 12 34 56 78",
// "(612)  345  678". No date may.
void find_labelled(std::string_view text, Matches& matches)
{
    static const Pattern pattern(
        R"( (?<! [\pL\d] | \d [\h.,;/-] ) \(? (?! \d{1,2} ([.-]) \d{1,2} \g1 \d{2,4} \b )
        [6-9] (?: (?: [\h.·)–-]{0,3} | \n ) \d ){8} (?! [\pL\d] | [.,/-] \d ) )");
    static const Pattern label(phone_label() + " $");
    for (const Match& match : pattern.find_all(text))
        if (label.occurs_in(before(text, match[0].start, 80)) && !is_offered(text, match[0]) &&
            !is_service_line(match[0].of(text)))
            matches.push_back({&rules::PHONE_ES_LABELLED, match[0]});
}

// Other countries group and count their digits in other ways: "cel. 312 448 9071", "fono 9 8452 3317",
// "Telf: 0414-3382917", "tel. (0362) 444-8127".
void find_labelled_abroad(std::string_view text, Matches& matches)
{
    static const Pattern pattern(
        phone_label() +
        R"( ( \(? (?! (?: \d{1,2} [/.-] ){2} \d{2,4} \b ) \d (?: [\h().-]{0,2} \d ){7,11} )
        (?! [\pL\d] | [.,/-] \d ) )");
    for (const Match& match : pattern.find_all(text))
        if (!is_offered(text, match[1]) && !is_service_line(match[1].of(text)))
            matches.push_back({&rules::PHONE_ES_LABELLED, match[1]});
}

// "https://wa.me/34600123456"
void find_in_links(std::string_view text, Matches& matches)
{
    static const Pattern pattern(
        R"( (?i) (?: \b wa\.me/ | \b whatsapp\.com/ \S{0,20} phone= ) \+? \d{9,15} \b )");
    for (const Match& match : pattern.find_all(text))
        matches.push_back({&rules::PHONE_INTL, match[0]});
}

// "6 1 2 3 4 5 6 7 8", "6-1-2-3-4-5-6-7-8"
void find_spread(std::string_view text, Matches& matches)
{
    static const Pattern pattern(R"( (?<! [\pL\d] | [\d,] [\h.,;-] ) (?: \+ \h? 3 \h? 4 )" + APART +
                                 R"( )?+ [6-9] ( )" + APART +
                                 R"( ) \d (?: \g1 \d ){7} (?! [\pL\d] | [\h.,;-]{1,3} \d ) )");
    for (const Match& match : pattern.find_all(text))
        if (is_called_phone(text, match[0].start))
            matches.push_back({&rules::PHONE_ES_LABELLED, match[0]});
        else if (!is_row_of_figures(text, match[0]))
            matches.push_back({&rules::PHONE_ES_BARE, match[0]});
}

// Of all America: "(787) 555-0176", "312 555 0184"; of Chile, "9 7340 1186"; of Argentina, "11 5550-2836";
// with the zero that is dialled first, "0981 555 407".
void find_american(std::string_view text, Matches& matches)
{
    static const Pattern pattern(R"( \( \d{3} \) \s? \d{3} [ .-] \d{4} \b
        | (?<! \d | [.,/-] | \d \h ) (?: (?! [689] 00 ) \d{3} ([ .-]) \d{3} \g1 \d{4} | 9 \h \d{4} \h \d{4} | 11 \h \d{4} [\h-] \d{4}
            | 0 (?! 800 ) \d{2,3} [\h-] \d{3} \h (?: \d{3,4} | \d\d \h \d\d ) ) \b (?! [.,/-] \d | \h \d ) )");
    for (const Match& match : pattern.find_all(text))
        if (!touches_digit(text, match[0]) && !is_offered(text, match[0]))
            matches.push_back({&rules::PHONE_US, match[0]});
}

}

void find_phones(std::string_view text, Matches& matches)
{
    find_international(text, matches);
    find_spanish(text, matches);
    find_spread(text, matches);
    find_labelled(text, matches);
    find_labelled_abroad(text, matches);
    find_in_links(text, matches);
    find_american(text, matches);
}

}
