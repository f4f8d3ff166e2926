#include "core/text.h"
#include "privacy/detector/judgement.h"
#include "privacy/detector/number_words.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// "12 345-678A" has the form "99_999-999A".
std::string form_of_number(std::string_view number)
{
    std::string form;
    for (const char byte : number)
        form += text::is_digit(byte) ? '9' : byte == ' ' ? '_' : is_letter_byte(byte) ? 'A' : byte;
    return form;
}

bool is_labelled(std::string_view text, const Span& number)
{
    static const Pattern label(
        R"( (?i) \b (?: c[eé]dula | identi\p{L}+ | documento | historia | ficha | expediente | H\.?C
            | [CT]\.?[CI] | RU[TN] | registro
        | DNI | padr[oó]n | afiliad[oa] | afiliaci[oó]n | asegurad[oa] | seguro | paciente ) \b [^\n\d;]{0,16} $ )");
    return label.occurs_in(before(text, number.start, 32));
}

// What a number is that tells of nobody: a blood pressure, two years, an amount, a part of the literature, of
// a law or of an address of the web.
bool is_of_thing(std::string_view text, const Span& number)
{
    static const Pattern form(R"( ^ (?: (?: TA | PA | FC | FR ) \h? )? (?:
          [5-9]\d / [3-6]\d | [12]\d\d / \d{2,3} | \d{2,3} [-] \d{2,3}
        | (?: 19 | 20 ) \d\d [-/] (?: (?: 19 | 20 ) \d\d | \d\d )
        ) $ | ^ (?: PMC | NCT | ISRCTN | CRD | ACTRN | EUCTR | ISBN | ISSN | PMID | DOI | REF | LOTE? | INC
            | HEM | FC | NOM | ISO | UNE ) [\d\h.-]
        | \. (?: MP [34] | MOV | AVI | MKV | WAV | JPE?G | PNG | PDF ) $ )");
    static const Pattern amount(
        R"( ^ (?! \d{1,2} (?: \. \d{3} ){2,3} $ ) \d{1,3} (?: [. ] \d{3} )+ (?: [-/] \d{1,3} (?: [. ] \d{3} )* )? $ )");
    static const Pattern said_before(R"( (?i) (?:
          \b (?: pmid | pmcid | issn | isbn (?: -1[03] )? | doi | nct | eudract | euct | ctis | prospero | isrctn
            | ref\. | ref | referencia | lotes? | modelo | inventario | versi[oó]n | error | parte | incidencia | pedido | factura
            | art[ií]culos? | leyes | ley | decreto | reglamento | directiva | orden | sentencia
                | instrucci[oó]n | norma | BOE
            | resoluci[oó]n | c[eé]dula\sprofesional | M\.?[NP]\. | (?-i: M[NP] ) )
          (?: \h (?: org[aá]nica | real | legislativo | ministerial | \(\p{L}+\) | n\.? [ºo°]\.? | n[uú]m\.? | de | del | la | en
            | cat[aá]logo ) ){0,3} \h? [:\#º.]? \h?
        | (?: :// | \b www\. | \b 10\.\d{4,9} / | \w\.(?: com | org | es | net | gov | example ) / ) \S*
        | \d [;:(] \h? | \d\) : \h? ) $ )");
    static const Pattern said_after(
        R"( (?i) ^ (?: [;(:] \h? \d | \. (?: mp[34] | mov | avi | mkv | wav | m4a | jpe?g | png | pdf | docx? | pptx? | xlsx? )
            \b | \h? (?: % | € | \$ | euros? \b | d[oó]lares | [mµ]?g\b | m[lg]\b | kg\b
        | mmHg | ui\b | cm\b | km\b | metros | pasos | lpm | kcal | personas | pacientes | casos | habitantes | dosis | participantes
        | mujeres | hombres | niños | millones | mil\b | veces | años | horas | minutos | seguidores | visitas | visualiz | reproducc
            | c[eé]lulas | copias | unidades | vidas | muertes | defunciones ) ) )");
    const std::string_view found = number.of(text);
    return (form.occurs_in(found) && !is_labelled(text, number)) ||
           (amount.occurs_in(found) && !is_labelled(text, number)) ||
           said_before.occurs_in(before(text, number.start, 64)) ||
           said_after.occurs_in(after(text, number.end, 20));
}

// Codes of whatever form: "CQ-0417", "0M8X4KP217", "4827 LKS", "214-B".
void ask_codes(std::string_view text, std::vector<Asked>& asked)
{
    static const Pattern number(
        R"( (?<! [\p{L}\d] ) (?: [A-Z]{1,10} [\ /-]? ){0,2}+ \d (?: [\ ./-]? (?: [A-Z]{1,5} [/-]? ){0,2}+ \d )++
        (?: [\ /-]? [A-Z]{1,4} \b )?+ (?! [\p{L}\d] ) )");
    // "130-149", "2019-2024", rows of figures, and payment cards, which have a check of their own
    static const Pattern no_identifier(R"( ^ (?: \d{1,3} - \d{1,3} | \d{1,4} - (?: 19 | 20 ) \d\d
        | (?: 19 | 20 ) \d\d - \d{1,4} | (?: \d [ ]? ){16} | (?: \d [-/] \d [ ]? )+
        | \d\d? (?: [ ] \d\d? ){4,} ) $ )");
    for (const Match& match : number.find_all(text)) {
        const std::string_view found = match[0].of(text);
        const auto digits = std::ranges::count_if(found, text::is_digit);
        const bool has_letters = std::ranges::any_of(found, is_letter_byte);
        const std::ptrdiff_t fewest = has_letters ? 3 : is_labelled(text, match[0]) ? 4 : 5;
        if (digits < fewest || digits > 24 ||
            (no_identifier.occurs_in(found) && !is_labelled(text, match[0])))
            continue;
        if (!is_of_thing(text, match[0]))
            asked.push_back({Question::DATUM, match[0], form_of_number(found), std::to_string(digits)});
    }
}

}

// "cuna 12", "la 4-07", "0412-2025", "cuatro cuatro siete, raya, be", "11 de junio", "rocio_valv_88"
std::vector<Asked> asked_rows(std::string_view text)
{
    static const std::string MONTH =
        R"( (?: enero | febrero | marzo | abril | mayo | junio | julio | agosto | sep?tiembre | octubre | noviembre
        | diciembre | este \h mes ) )";
    static const Pattern row(
        R"( (?<! [\p{L}\d] ) (?: [A-Z\d]{1,4} , \h ){3,}+ [A-Z\d]{1,4} \b
        | (?<! [\p{L}\d] ) (?: [A-Z]{1,10} [\ /-]? ){0,2}+ \d (?: [\ ./-]? (?: [A-Z]{1,5} [/-]? ){0,2}+ \d )*+
            (?: [\ /-]? [A-Z]{1,4} \b )?+ (?! [\p{L}\d] ) (?: \h del? \h \d{1,2} \h del? \h \d{2,4} \b | \h de \h )" +
        MONTH + R"( \b )?+
        | (?<! [\p{L}\d] ) (?: \p{Ll}{3,}+ \d{2,} | \p{L} [\p{L}\d]*+ (?: _ [\p{L}\d]++ )++ ) (?! [\p{L}\d@] ))");
    static const Pattern said(
        R"( \b )" + NUMBER_WORD + R"( (?: \h de \h )" + MONTH + R"( | (?: [\h,]{1,2} (?: y \h )?
        (?: )" +
        NUMBER_WORD +
        R"( | raya | gui[oó]n | barra ) \b )++ (?: ,? \h (?: [bcdfghj-nprstvwxz] e? | ventana | puerta ) \b )?+ ) )");
    // A whole date is found by rules, and a year alone is everybody's.
    static const Pattern year_behind(R"( ^ \h del? \h (?: [12]\d{3} | mil | dos \h mil ) \b )");
    static const Pattern year(R"( ^ (?: 1[0-9] | 20 ) \d\d $ )");
    std::vector<Asked> asked;
    // Most of a text has none of these, and needs no closer look.
    static const Pattern mark("[0-9_]++");
    constexpr std::size_t LONGEST = 60;
    for (const Match& match : find_around(text, row, mark.find_all(text), LONGEST, LONGEST)) {
        const std::string_view found = match[0].of(text);
        if (year.occurs_in(found) || year_behind.occurs_in(after(text, match[0].end, 12)))
            continue;
        asked.push_back({Question::ROW, match[0], form_of_number(found),
                         std::to_string(std::ranges::count_if(found, text::is_digit))});
    }
    for (const Match& match : said.find_all(text))
        if (!year_behind.occurs_in(after(text, match[0].end, 12)))
            asked.push_back({Question::ROW, match[0], std::string("said"),
                             std::to_string(text::words(match[0].of(text)).size())});
    return asked;
}

std::vector<Asked> asked_numbers(std::string_view text, const Matches& found)
{
    std::vector<Asked> asked;
    ask_codes(text, asked);

    // "@lekeri_txipiroi", "tatica.delacruz.56"
    static const Pattern account(R"( (?<! [\pL\d_.@/:-] ) @ [a-zA-Z\d_] [\pL\d_.]{1,28} [\pL\d_] )");
    for (const Match& match : account.find_all(text))
        asked.push_back({Question::DATUM, match[0], std::string("@")});
    static const Pattern dotted(R"( (?<! [\pL\d_.@/:-] ) (?! www ) \pL [\pL\d]{2,} (?: [._] [\pL\d]{2,} ){2,3}
        (?! [\pL\d._@/] ) )");
    static const Pattern dots(R"( [._] [\pL\d]{2,} [._] [\pL\d] )");
    constexpr std::size_t NEAR = 40;
    for (const Match& match : find_around(text, dotted, dots.find_all(text), NEAR, NEAR))
        asked.push_back({Question::DATUM, match[0], std::string("a.a.a")});

    // "401-1. Ezequiel", "la de la 118"
    static const Pattern bed(R"( (?m) ^ \h*+ ( \d{3} (?: - [1-4AB] )? ) (?= [.:] \h \p{Lu} )
        | \b [Ll]a \h ( \d{2,3} (?: -? [A-Z] | - \d{1,2} )? ) \b (?! [.,:/] \d | \h (?: % | de \b ) ) )");
    for (const Match& match : bed.find_all(text))
        asked.push_back({Question::DATUM, match[1].size() > 0 ? match[1] : match[2], std::string("bed")});
    // "la niña de la cama nueve", "cama quinientos seis ventana", "cuna 12", "la 507 ventana"
    static const Pattern said_bed(R"( (?i) \b (?: cama | habitaci[oó]n | cuna | incubadora | pieza ) \h
        ( )" + NUMBER_WORD + R"( (?: \h (?: y \h )? )" +
                                  NUMBER_WORD + R"( ){0,3} (?: \h (?: ventana | puerta | pasillo ) )? ) \b
        | (?: cuna | incubadora ) \h ( (?: [A-Z] - )? \d{1,3} ) \b | \b ( \d{1,3} \h ventana ) \b )");
    for (const Match& match : said_bed.find_all(text))
        for (std::size_t group = 1; group < match.size(); ++group)
            if (match[group].size() > 0)
                asked.push_back({Question::DATUM, match[group], std::string("bed")});

    // "San Lorenzo de 1954"
    static const Pattern feast(
        R"( \b (?: San | Santa | Santo ) \h \p{Lu} \p{L}+ \h del? \h (?: 19 )? \d\d \b )");
    for (const Match& match : feast.find_all(text))
        asked.push_back({Question::DATUM, match[0], std::string(rules::DATE_TEXT.name)});

    // A day may be somebody's birthday, and a bed is somebody's.
    static constexpr const Rule* UNSURE[] = {&rules::DATE, &rules::DATE_TEXT, &rules::BED_ROOM,
                                             &rules::SAID_NUMBER};
    for (const DetectorMatch& match : found)
        if (std::ranges::find(UNSURE, match.rule) != std::end(UNSURE))
            asked.push_back({Question::DATUM, match.span, std::string(match.rule->name)});
    return asked;
}

}
