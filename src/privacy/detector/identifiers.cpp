#include "core/text.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/spread_digits.h"
#include "privacy/detector/surroundings.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// "nº", "núm."
const std::string NUMBER_SIGN = R"( (?: n\.?[ºo°]\.? | n[uú]m(?:ero|\.)? | nro\.? | no\. ) )";
// What may stand between a label and its number.
const std::string COLON = R"( \s*+ (?: (?: que \s )?+ es \s (?: (?: el | la ) \s )?+ )?+ (?: )" +
                          NUMBER_SIGN + R"( \s*+ )?+ (?: [:#=(|–-] \s*+ )?+ )";
const std::string RECORD_NUMBER =
    COLON +
    R"( [A-Z]{0,3} [-/]? (?: \d{1,4} [-/\h] \d{4,8} | \d{3} [-\h] \d{3} | \d{4,6} - \d\d
        | \d{2,4} - \d{2,4} - \d{2,4} | \d{2} \h \d{2,3} \h \d{3} | \d{4,12} | \d{1,3} (?: \.\d{3} ){1,3} ) \b )";

// "2021/2022", "1936-39"
const std::string TWO_YEARS = R"( (?: 19 | 20 ) \d\d [/-] (?: (?: 19 | 20 ) \d )? \d \b )";

// Identifiers have digits, and most of a text has none: only what stands around them is looked through.
class Numbers
{
public:
    explicit Numbers(std::string_view text)
        : text(text), marks(mark().find_all(text)), long_marks(long_mark().find_all(text))
    {
    }

    std::vector<Match> find(const Pattern& pattern) const { return find_near(marks, pattern); }

    // What has six digits or more, which no year and few amounts have.
    std::vector<Match> find_long(const Pattern& pattern) const { return find_near(long_marks, pattern); }

    const std::string_view text;

private:
    std::vector<Match> find_near(const std::vector<Match>& numbers, const Pattern& pattern) const
    {
        constexpr std::size_t LONGEST_LABEL = 100;
        constexpr std::size_t LONGEST_NUMBER = 40;
        return find_around(text, pattern, numbers, LONGEST_LABEL, LONGEST_NUMBER);
    }

    static const Pattern& long_mark()
    {
        static const Pattern mark(R"( [0-9] (?: [\s./·_–-]{0,3} \d ){5} )");
        return mark;
    }

    static const Pattern& mark()
    {
        static const Pattern mark(
            R"( [0-9] (?: [\h./·_–-]{0,3} \d ){2} | \b (?i: cama | habitaci[oó]n | box | sill[oó]n
                | room | bed ) (?: , \s la )? \h* (?: n\S{1,2} \h* )? (?: [A-Z]{1,5} [\h-]? )? \d )");
        return mark;
    }

    const std::vector<Match> marks;
    const std::vector<Match> long_marks;
};

// "ana punto pérez setenta y [dos arroba correo punto es]": how much of an address that is spelled out stands
// before its last word.
std::size_t size_of_said_beginning(const Rule& rule, std::string_view text, const Span& address)
{
    static const Pattern beginning(
        R"( (?i) (?: [\p{L}\d._-]+ ,? \h (?= (?: punto | gui[oó]n | treinta | cuarenta | cincuenta | sesenta | setenta | ochenta
                | noventa ) \b )
            | (?: punto | gui[oó]n (?: \h (?: bajo | medio ) )? | (?: treinta | cuarenta | cincuenta | sesenta | setenta
                | ochenta | noventa ) (?: \h y )? ) ,? \h )+ $ )");
    if (&rule != &rules::EMAIL || address.of(text).find('@') != std::string_view::npos)
        return 0;
    const auto found = beginning.find(before(text, address.start, 80));
    return found ? found->front().size() : 0;
}

// Every match of these counts, label included.
void find_plain(const Numbers& numbers, Matches& matches)
{
    const std::string_view text = numbers.text;

    static const struct {
        const Rule& rule;
        Pattern pattern;
    } plain[] = {
        // (*SKIP): where no "@" follows, none of the characters passed can begin an address either.
        {rules::EMAIL, Pattern(R"( (?i) \b [a-z0-9] [a-z0-9._%+-]*+ (*SKIP)
            @ [\pL\d-]+ (?: \. [\pL\d-]+ )* \. [a-z]{2,} \b )")},
        // "ana.perez (arroba) correo.es", as people write it who fear machines, or say it
        {rules::EMAIL,
         Pattern(R"( (?i) \b [a-z0-9._-]++ ,? \h? [(\[]? \h? (?: arroba | %40 | at (?= \h? [)\]] )
              | (?<= [\pL\d] [(\[] ) a (?= [)\]] [\pL\d] )
              | (?<= \h ) @ (?= \h ) ) ,? \h? [)\]]? \h?
            [a-z0-9-]+ (?: (?: (?: \. | ,? \h punto ,? \h | \h? [(\[] \h? (?: punto | dot ) \h? [)\]] \h? ) [a-z]{2,} )+
                | (?<= \b gmail | \b hotmail | \b yahoo | \b outlook | \b icloud ) ) \b )")},
        {rules::MRN, Pattern(R"( (?i) \b (?:
              N\.?\s?H\.?\s?C\.?
            | n\.?[ºo°]?\s*(?:de\s+)?historia(?:\s+cl[ií]nica)?
            | (?:n[uú]mero|n[uú]m\.?|nro\.?)\s+(?:de\s+)?historia(?:\s+cl[ií]nica)?
            | historia\s+cl[ií]nica(?:\s+(?:n\.?[ºo°]?|n[uú]mero))?
            | historia\s+cl[ií]nica \s+ \p{L}++ \s+ (?: n\.?[ºo°]\.? | n[uú]mero )
            | n\.?[ºo°]\s*(?:de\s+)?H\.?ª\.?
            | (?:n\.?[ºo°]\s*(?:de\s+)?)?H\.?[ªa]\.?\s*C(?:l[ií]n(?:ica|\.)?|l?\.?[ªa]?\.?)
            | historia (?= \s*+ (?: n\.?[ºo°]\.? \s*+ [:=#]? | [:=#] ) \s*+ [A-Z]{0,3} [-/]? \d [\d.-]{4} )
            | (?: historia | ficha ) (?= \h \d{3} \.\d{3} \b )
            | historia (?= (?: \h \d ){5} )
            | ficha (?= \s*+ : \s*+ \d{4} )
            | HCU
            | r[eé]cord (?= (?: \s es )? (?: \s*+ : )? \s (?: [A-Z]{2} - \d{5} | \d{2} \h \d{2,3} \h \d{3} ) )
            | H\.?C\.? (?= \s*+ (?: - \d | n\.?[ºo°]\.? \s*+ [:=#]? | [:=#] | \d{5} ) )
            | H\.?C\.? (?= \s*+ \d{1,3} [.\h-] \d{3} \b )
            | H\.?C\.?\s*n\.?[ºo°]?
            | H\.?C\.? \s+ (?: en\s+papel | f[ií]sica | antigua )
            | (?: ficha | expediente | carpeta | historial ) \s+ (?: cl[ií]nic[oa] | m[eé]dic[oa] )
            | exp\. (?: \s* cl[ií]nico )?
            | n\.?[ºo°]\.? \s* (?: de \s+ (?: ficha | registro | cuenta ) | ficha )
            | (?:id|n\.?[ºo°]|n[uú]mero)\s+(?:de(?:l)?\s+)?paciente
            | MRN
            | medical\s+record(?:\s+(?:number|no\.?|\#))?
            | chart\s+(?:number|no\.?|\#)
            ) (?: )" + RECORD_NUMBER +
                             " | " + COLON + R"( \d ( )" + APART + R"( ) \d (?: \g1 \d ){4,10} \b ))")},
        {rules::HOSPITAL_EPISODE_ID, Pattern(R"( (?i) \b (?:
              n\.?[ºo°]?\s*(?:de\s+)?(?:episodio|ingreso|petici[oó]n|muestra|volante)
            | episodio
            | accession(?:\s+(?:number|no\.?))?
            | encounter(?:\s+(?:id|number))?
            | visit\s+(?:id|number)
            ) )" + RECORD_NUMBER)},
        {rules::FILE_NUMBER,
         Pattern(
             R"( (?i) \b (?: biopsia | citolog[ií]a | anatom[ií]a\s+patol[oó]gica | muestra
            | expediente | episodio | carpeta | folios? | (?: n[uú]mero | n\.?[ºo°] ) \s de \s estudio | reclamaci[oó]n | n\.?[ºo°]\s*(?:de\s+)?expediente | localizador
            | caso | historia ) )" +
             COLON + R"( (?! )" + TWO_YEARS +
             R"( ) (?: \d{1,3}\.\d{3}/\d{2,4}
                 | (?= [A-Z\d\h/-]* \d{4} ) (?: \d? (?-i: [A-Z]{1,3} [-\h]? | [a-z]{1,3} -? ) )? \d{2,8} (?: [/-] \d{1,8} | \h \d{4,8} ){0,2} )
            (?<! caso\ \d{4} | historia\ \d{4} ) \b )")},
        {rules::PROFESSIONAL_LICENSE, Pattern(R"( (?i) \b (?:
              n\.?[ºo°]?\s*(?:de\s+)?colegiad[oa]
            | colegiad[oa]\s+n\.?[ºo°]?
            | n[uú]mero\s+de\s+colegiad[oa]
            ) )" + COLON + R"( \d{4,10} \b )")},
        {rules::BED_ROOM, Pattern(R"( (?i) \b (?: cama | habitaci[oó]n | box | sill[oó]n | room | bed )
            (?: , \s la )? \s* (?: n\.?[ºo°]? \s* )? (?: (?-i: [A-Z]{1,5} ) [\h-]? )? \d{1,4} (?: -? [A-Z] | - \d )? \b )")},
        {rules::HEALTH_CARD, Pattern(R"( (?i) \b (?:
              tarjeta\s+sanitaria(?:\s+individual)?
            | T\.?S\.?I\.? | CIPA? | C\.I\.P\. | SIP | N\.?U\.?S\.?S\.? | N\.?A\.?S\.?S\.?
            | n\.?[ºo°]?\s*(?:de\s+(?:la\s+)?)?(?:seguridad\s+social|afiliaci[oó]n)
            | seguridad\s+social
            | NHS\s+(?:number|no\.?)
            | health\s+card(?:\s+(?:number|no\.?))?
            | insurance\s+(?:id|number)
            ) \s*+ (?: n\.?[ºo°]? )? )" +
                                     COLON + R"( [A-Z]{0,4} [ -]? \d [\d /-]{6,18} \d [A-Z]{0,2} )")},
        // The codes of the regions, each with a form of its own.
        {rules::HEALTH_CARD, Pattern(R"( (?i) \b (?:
              (?: n\.?[ºo°]?\s*(?:de\s+)? )? tarjeta(?:\s+sanitaria)?(?:\s+individual)?
            | TSI | TIS | NAF | p[oó]liza | CIPA? (?: [\s-]* (?: SNS | aut[oó]n[oó]mico ) )? | SIP | NUHSA
            | CITE | CIC | NUSS | NASS
            | (?: n\.?[ºo°]\.? | n[uú]m(?:ero|\.)? ) \s* (?:de\s+)? (?: la\s+)? (?: S\.?\s?S\.?
            | afiliaci[oó]n )
            ) )" + COLON + R"( (?: CIP \s*+ )?+ (?-i:
              [A-Z]{4} \d{6} [A-Z]{2} \d{4} | [A-Z]{10} \d{6} | [A-Z]{4} \h? \d (?: \h? \d ){9}
            | [A-Z]{2,4} [\h-]? \d{4} (?: [\h-]? \d{2,4} ){1,3} | \d{2} [\h/-]{0,3} \d{7,8} [\h/-]{0,3} \d{2}
            | \d{7,16} ) \b )")},
        // "28/10447193/39", the affiliation to Spanish social security
        {rules::HEALTH_CARD, Pattern(R"( (?<! [\d/] ) \d{2} / \d{7,8} / \d{2} \b (?! / ) )")},
        {rules::ES_CIP,
         Pattern(
             R"( \b [A-Z]{4} \s? \d{6} \s? \d{6} \b | \b [A-Z]{4} (?: \h? \d ){10} (?: \h? \d \h? \d )?+ \b
            | \b [A-Z]{10} \d{6} \b | \b [A-Z]{4} \d{6} [A-Z]{2} \d{4} \b | \b CYL \d{6} [HM] [A-Z]{3} \b )")},
        {rules::PASSPORT, Pattern(R"( (?i) \b (?: pasaporte | passport ) (?: \s \p{L}{3,12} (?= \s es \s ) )?
            \s*+ (?: n\.?[ºo°]? | number | no\.? )? )" +
                                  COLON + R"( (?: [A-Z]{1,3} \h? \d{6,8} | \d{8,9} ) \b )")},
        // Of the insurances of other countries
        {rules::HEALTH_CARD,
         Pattern(
             R"( (?i) \b (?: afiliad[oa] | asegurad[oa] | derechohabiente | p[oó]liza | seguro
                 | matr[ií]cula \s del \s seguro
              | N\.?S\.?S\.? )
            (?: \h (?: de \h )? (?-i: \p{Lu} ) \p{L}{1,11} ){0,2} (?= \h* (?: [:#\d] | n ) ) )" +
             COLON + R"( (?= (?: [\h./-]? \d ){7} ) \d++ (?: [\h./-] \d++ ){0,5} )")},
        // Of Mexico, for taxes: letters of the name, day of birth, three more.
        {rules::NATIONAL_ID,
         Pattern(R"( \b [A-ZÑ]{4} -? \d\d (?: 0 [1-9] | 1 [0-2] ) (?: 0 [1-9] | [12] \d | 3 [01] )
            -? [A-Z\d]{2} [A\d] \b )")},
        // Of Mexico: letters of the name, day of birth, sex, state.
        {rules::CURP, Pattern(R"( \b [A-Z]{4} \d{6} [HMX] [A-Z]{5} (?: [A-Z\d] \d )? \b )")},
    };

    static const Pattern at(R"( @ | %40 | (?i: arroba | [(\[] \h? at? \h? [)\]] ) )");
    constexpr std::size_t LONGEST_ADDRESS = 100;
    const auto addresses = at.find_all(text);
    const auto find = [&](const Rule& rule, const Pattern& pattern) {
        if (&rule == &rules::EMAIL)
            return find_around(text, pattern, addresses, LONGEST_ADDRESS, LONGEST_ADDRESS);
        const bool is_long =
            rule.category == PrivacyCategory::HEALTH_CARD_NUMBER || rule.category == PrivacyCategory::OTHER;
        return is_long ? numbers.find_long(pattern) : numbers.find(pattern);
    };
    for (const auto& [rule, pattern] : plain)
        for (const Match& match : find(rule, pattern))
            matches.push_back(
                {&rule, {match[0].start - size_of_said_beginning(rule, text, match[0]), match[0].end}});
}

// The last letter of a DNI or NIE follows from its number.
bool has_check_letter(std::string_view letter, std::uint32_t number)
{
    return letter.size() == 1 && (letter[0] & ~0x20) == "TRWAGMYFPDXBNJZSQVHLCKE"[number % 23];
}

bool is_one_word(std::string_view text)
{
    return text::split_white_space(text).size() == 1;
}

void find_dni(const Numbers& numbers, Matches& matches)
{
    const std::string_view text = numbers.text;
    // Not within "10:22:31.12345678Z" or "10:22:31.123456Z", but in "informe_12345678Z_2025"
    static const Pattern pattern(
        R"( (?i) (?<! : \d\d \. | \d : | [\pL\d] ) ( \d{2} \.? \d{3} \.? \d{3} ) \s? [-–]? \s? ( [A-Z] )
            (?! [\pL\d] ) )");
    static constexpr std::string_view labels[] = {"dni", "nif", "d.n.i", "n.i.f", "documento", "identidad"};

    for (const Match& match : numbers.find_long(pattern)) {
        std::string digits(match[1].of(text));
        std::erase(digits, '.');
        const auto number = to_number(digits);
        if (!number)
            continue;
        if (has_check_letter(match[2].of(text), *number))
            matches.push_back({&rules::ES_DNI, match[0]});
        else if (contains_any(lower_before(text, match[0].start, 24), labels))
            matches.push_back({&rules::ES_DNI_LABELLED, match[0]});
        else if (is_one_word(match[0].of(text)))
            matches.push_back({&rules::ES_DNI_WRONG_LETTER, match[0]});
    }

    static const Pattern without_letter(
        R"( (?i) \b (?: D\.?N\.?I\.? | N\.?I\.?F\.? | documento\s+(?:nacional\s+)?de\s+identidad )
        (?: \s* / \s* NIE | \h \p{L}{5,12} )? )" +
        COLON + R"( ( \d (?: (?: [\h.]? | \.? \n ) \d ){6,7} (?: [\h-]? [A-Z] )? ) \b )");
    for (const Match& match : numbers.find_long(without_letter))
        matches.push_back({&rules::ES_DNI_LABELLED, match[1]});
}

// "CUIT 30-70708853-7", "RUT 65.118.402-3": companies and associations pay taxes as well.
bool is_company(std::string_view number)
{
    static const Pattern form(
        R"( ^ (?: 3[034] [\h-] \d{8} [\h-] \d | 21 \d{10} | [5-9]\d \.\d{3} \.\d{3} - [\dkK] ) $ )");
    return form.occurs_in(number);
}

// Each country calls its own in another way, and groups the digits as it likes: "Cédula: 1.036.654.218",
// "RUT 15.512.887-K", "CUI 2547 81903 0101", "C.I. V-12.448.093", "la cédula de mi mamá es 24.328.119".
void find_national_ids(const Numbers& numbers, Matches& matches)
{
    static const Pattern pattern(
        R"( (?i) \b (?:
          (?: c[eé]dula (?! \s+ profesional ) | R\.?U\.?[TN]\.? | D\.?U\.?I\.? | carn[eé]t? (?= \s de \s (?! colegiad ) )
              | carn[eé]t? (?= \s* : ) | identidad
            | identificaci[oó]n | identificad[oa] | documento )
          (?: \s (?-i: \p{Ll}{1,12} ) (?! \p{L} ) ){0,7}?
        | C\.?\h?[CIE]\.? | R\.\h?C\. | T\.?I\.? | C\.?U\.?I\.? [LT]?\.? | D\.?P\.?I\.? | C\.?U\.?R\.?P\.? | I\.?N\.?E\.? ) )" +
        COLON + R"( (?: , \h )?+ ( (?: [VE] \h? [.-]? \h? )?+ (?= (?: [\h./-]? \d ){6} )
        (?: \d (?: [./-]? \d ){5,14} | \d{1,4} (?: \h \d{2,9} ){1,4} )
        (?: (?: \h? - \h? | \h (?= \d (?! \d ) ) ) [\dK] )?+ (?-i: \h? [A-Z]{1,2} (?! \p{L} ) )?+ ) (?! [\p{L}\d] ) )");
    for (const Match& match : numbers.find_long(pattern))
        if (!is_company(match[1].of(numbers.text)))
            matches.push_back({&rules::NATIONAL_ID, match[1]});
}

// Those that nothing else looks like: of Chile and Uruguay, "18.442.907-1", of Venezuela, "V-19.442.810", of
// Guatemala, "2287 41960 0507", of Honduras, "0601-2019-00744", of the Dominican Republic, "001-1234567-8",
// of Bolivia, "3124478 CB".
void find_formed_ids(const Numbers& numbers, Matches& matches)
{
    static const Pattern pattern(R"( (?<! [\pL\d] | \d [.,/-] ) (?:
          \d{1,2} \.\d{3} \.\d{3} - [\dKk] | [VE] - \d{1,2} \.\d{3} \.\d{3}
        | \d{4} \h \d{5} \h (?: 0 [1-9] | 1 \d | 2 [0-2] ) \d{2}
        | (?: 0 [1-9] | 1 [0-8] ) \d{2} - (?: 19 | 20 ) \d{2} - \d{5}
        | \d{3} - \d{7} - \d
        | \d{6,8} \h (?: LP | CB | CBBA | SC | OR | PT | CH | TJ | BE | PD )
        ) (?! [\pL\d] | [.,/-] \d ) )");
    for (const Match& match : numbers.find_long(pattern))
        if (!is_company(match[0].of(numbers.text)))
            matches.push_back({&rules::NATIONAL_ID, match[0]});
}

// The CUIL of Argentina, "27-28456123-4": its last digit follows from the others.
void find_cuil(const Numbers& numbers, Matches& matches)
{
    static const Pattern pattern(R"( (?<! [\d.,/-] ) \b 2 [0347] [\h-] \d{8} [\h-] \d \b (?! [.,/-] \d ) )");
    static constexpr int factors[] = {5, 4, 3, 2, 7, 6, 5, 4, 3, 2, 1};
    for (const Match& match : numbers.find_long(pattern)) {
        int sum = 0;
        const int* factor = factors;
        for (const char byte : match[0].of(numbers.text))
            if (text::is_digit(byte))
                sum += (byte - '0') * *factor++;
        if (sum % 11 == 0)
            matches.push_back({&rules::NATIONAL_ID, match[0]});
    }
}

void find_nie(const Numbers& numbers, Matches& matches)
{
    const std::string_view text = numbers.text;
    static const Pattern pattern(R"( (?i) \b ( [XYZ] ) \s? [-–]? \s? ( \d{7} ) \s? [-–]? \s? ( [A-Z] ) \b )");

    for (const Match& match : numbers.find_long(pattern)) {
        const auto number = to_number(match[2].of(text));
        if (!number)
            continue;
        const std::uint32_t prefix = (text[match[1].start] & ~0x20) - 'X';
        if (has_check_letter(match[3].of(text), prefix * 10'000'000 + *number))
            matches.push_back({&rules::ES_NIE, match[0]});
        else if (is_one_word(match[0].of(text)))
            matches.push_back({&rules::ES_NIE_WRONG_LETTER, match[0]});
    }
}

// "1 2 3 4 5 6 7 8 Z", "12 345 678 Z", "12 34 56 78 Z", "X-1-2-3-4-5-6-7-L"
void find_spread_dni(const Numbers& numbers, Matches& matches)
{
    const std::string_view text = numbers.text;
    // A small letter may be a word: "… 7 8 y 9".
    static const Pattern pattern(
        R"( (?<! [\pL\d] | \d [\h.-] ) ( (?| [XYZxyz\d] ( )" + APART +
        R"( ) \d (?: \g2 \d ){6} | \d{2} ( [\ -] ) (?: \d{3} \g2 \d{3} | \d{2} \g2 \d{2} \g2 \d{2} ) ) )
            [\ .–-]{0,3} ( [A-Z] | [b-df-xz] ) (?! [\pL\d] ) )");
    static constexpr std::string_view labels[] = {"dni", "nif", "nie", "d.n.i", "n.i.f", "n.i.e"};

    for (const Match& match : numbers.find(pattern)) {
        const bool is_nie = !text::is_digit(text[match[1].start]);
        std::string digits(match[1].of(text));
        if (is_nie)
            digits[0] = static_cast<char>('0' + (digits[0] & ~0x20) - 'X');
        std::erase_if(digits, [](char byte) { return !text::is_digit(byte); });
        const auto number = to_number(digits);
        if (number && has_check_letter(match[3].of(text), *number))
            matches.push_back({is_nie ? &rules::ES_NIE : &rules::ES_DNI, match[0]});
        else if (contains_any(lower_before(text, match[0].start, 24), labels))
            matches.push_back({&rules::ES_DNI_LABELLED, match[0]});
    }
}

void find_social_security_numbers(const Numbers& numbers, Matches& matches)
{
    // Those that begin with 800 are telephones.
    static const Pattern pattern(R"( (?<! [0-9-] ) \b (?! 800 ) \d{3} - \d{2} - \d{4} \b (?! [0-9-] ) )");
    for (const Match& match : numbers.find(pattern))
        matches.push_back({&rules::US_SSN, match[0]});
}

void find_bank_accounts(const Numbers& numbers, Matches& matches)
{
    static const Pattern pattern(R"( \b [A-Z]{2} \d{2} (?: \s? \d{4} ){4,5} (?: \s? \d{1,4} )? \b
        | \b (?i: ES ) \h? \d (?: [\h-]? \d ){21} \b
        | (?<! \d | \d [\h-] ) \d{4} [\h-] \d{4} [\h-] \d{2} [\h-] \d{10} \b
        | (?<= \b CLABE \h | \b CLABE : \h ) \d (?: [\h-]? \d ){17} \b )");
    for (const Match& match : numbers.find_long(pattern))
        matches.push_back({&rules::IBAN, match[0]});
}

void find_number_plates(const Numbers& numbers, Matches& matches)
{
    const std::string_view text = numbers.text;
    static const Pattern pattern(R"( \b (?: \d{4} [ -]? [BCDFGHJKLMNPRSTVWXYZ]{3}
        | [A-Z]{1,2} [ -]? \d{4} [ -]? [A-Z]{1,3} | [A-Z]{3} [ -]? \d{3,4} | [A-Z]{3} - \d\d - \d\d ) \b )");
    static constexpr std::string_view labels[] = {
        "matrícula",  "matricula", "vehículo",  "vehiculo", "coche",   "plate",
        "ambulancia", "furgoneta", "opel",      "renault",  "peugeot", "toyota",
        "volkswagen", "placa",     "camioneta", "taxi",     "patente"};
    for (const Match& match : numbers.find(pattern))
        if (contains_any(lower_before(text, match[0].start, 40), labels))
            matches.push_back({&rules::ES_CAR_PLATE, match[0]});
}

// What somebody wears in the body has a number of its own: "lleva un marcapasos, número de serie PJN 604118
// H".
void find_device_numbers(std::string_view text, Matches& matches)
{
    static const Pattern device(
        R"( (?i) \b (?: marcapasos | desfibrilador | DAI | pr[oó]tesis | cadera | rodilla | sensor
        | implante | aud[ií]fono | bomba \h de \h (?: insulina | infusi[oó]n ) | ox[ií]geno | aparato ) \b )");
    static const Pattern number(R"( (?<! [\pL\d] ) (?! [A-Z]{0,3} [\h-]? (?: 19 | 20 ) \d\d \b )
        (?= (?: [\h-]? [A-Z]{0,4} [\h-]? \d ){5} ) (?= [\d\h-]{0,16} [A-Z] )
        (?: [A-Z]{2,3} [\h-] )? [A-Z\d]{2,12} (?: - [A-Z\d]{2,10} | \h \d{3} ){0,3} (?: [\h-] [A-Z] \b )? (?! [\pL\d] ) )");
    static const Pattern said_before(
        R"( (?i) (?: \b serie | \b S/N | \b SN | \b modelo | \b n[uú]mero | \b REF
        | \b es \h el ) ,? :? \h? $ )");
    constexpr std::size_t NEAR = 160;
    for (const Match& match : find_around(text, number, device.find_all(text), 0, NEAR))
        if (said_before.occurs_in(before(text, match[0].start, 16)) &&
            device.occurs_in(before(text, match[0].start, NEAR)))
            matches.push_back({&rules::NUMBER_JUDGED, match[0]});
}

// The check that every card number passes: from the right, every second digit counts twice.
bool is_card_number(std::string_view text)
{
    int digits = 0;
    int sum = 0;
    for (std::size_t at = text.size(); at-- > 0;) {
        if (!text::is_digit(text[at]))
            continue;
        const int digit = (text[at] - '0') * (digits++ % 2 + 1);
        sum += digit > 9 ? digit - 9 : digit;
    }
    return digits >= 13 && sum % 10 == 0;
}

void find_payment_cards(const Numbers& numbers, Matches& matches)
{
    const std::string_view text = numbers.text;
    static const Pattern pattern(R"( \b (?: \d [ -]? ){12,18} \d (?= [ -]? \b ) )");
    static constexpr std::string_view labels[] = {"tarjeta", "card",    "visa",   "mastercard",
                                                  "crédito", "credito", "débito", "debito"};
    for (const Match& match : numbers.find_long(pattern))
        if (is_card_number(match[0].of(text)) && !touches_digit(text, match[0]) &&
            contains_any(lower_before(text, match[0].start, 40), labels))
            matches.push_back({&rules::PAYMENT_CARD, match[0]});
}

}

void find_identifiers(std::string_view text, Matches& matches)
{
    const Numbers numbers(text);
    find_plain(numbers, matches);
    find_dni(numbers, matches);
    find_national_ids(numbers, matches);
    find_formed_ids(numbers, matches);
    find_cuil(numbers, matches);
    find_nie(numbers, matches);
    find_spread_dni(numbers, matches);
    find_social_security_numbers(numbers, matches);
    find_bank_accounts(numbers, matches);
    find_number_plates(numbers, matches);
    find_payment_cards(numbers, matches);
    find_device_numbers(text, matches);
}

}
