#include "core/text.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

const std::string NUMBER =
    R"( (?: cero | uno | dos | tres | cuatro | cinco | seis | siete | ocho | nueve | diez | once
    | doce | trece | catorce | quince | dieci\p{L}{3,6} | veint[ei]\p{L}{0,7} | treinta | cuarenta | cincuenta | sesenta
    | setenta | ochenta | noventa | \p{L}{3,6}cientos | quinientos ) )";

// "treinta y uno" is 31, "seiscientos cuatro" 604; none when it is no such number.
std::string digits_of(std::string_view words)
{
    static constexpr std::string_view units[] = {"cero", "uno",   "dos",     "tres",  "cuatro", "cinco",
                                                 "seis", "siete", "ocho",    "nueve", "diez",   "once",
                                                 "doce", "trece", "catorce", "quince"};
    static constexpr std::string_view tens[] = {"",          "dieci",   "veint",   "treinta", "cuarenta",
                                                "cincuenta", "sesenta", "setenta", "ochenta", "noventa"};
    static constexpr std::string_view hundreds[] = {"",           "cien",  "dosc",  "tresc", "cuatroc",
                                                    "quinientos", "seisc", "setec", "ochoc", "novec"};
    const auto begins = [](std::span<const std::string_view> names, std::string_view word) {
        for (std::size_t name = 1; name < names.size(); ++name)
            if (word.starts_with(names[name]))
                return name;
        return std::size_t(0);
    };
    const auto unit_of = [](std::string_view word) { return std::ranges::find(units, word) - units; };

    std::string digits;
    // How many digits the last word has left open: "seiscientos" two, "treinta" one.
    int open = 0;
    for (const std::string_view word : text::words(words)) {
        if (word == "y")
            continue;
        std::string number;
        if (const auto unit = unit_of(word); unit < std::ssize(units)) {
            number = std::to_string(unit);
        } else if (const std::size_t hundred = begins(hundreds, word)) {
            digits += std::to_string(hundred * 100);
            open = 2;
            continue;
        } else if (const std::size_t ten = begins(tens, word)) {
            const std::string_view rest = word.substr(tens[ten].size() + (ten == 2));
            const auto unit = unit_of(text::without_marks(rest));
            number = std::to_string(ten * 10 + (rest.empty() || unit == std::ssize(units) ? 0 : unit));
        }
        const bool fills = std::ssize(number) <= open;
        if (fills)
            digits.resize(digits.size() - number.size());
        digits += number;
        open = number.size() == 2 && number[1] == '0' && number != "10" ? 1 : 0;
    }
    return digits;
}

// "su dni es el cuarenta y cuatro, dieciocho, noventa y seis, cero dos, erre": behind a label the digits may
// be said in any way.
const Rule* labelled(std::string_view text, const Span& said, std::size_t digits)
{
    static const Pattern identity(
        R"( (?i) \b (?: dni | nif | documento | carn[eé] | c[eé]dula ) \b [^\n.;]*+ $ )");
    static const Pattern record(R"( (?i) \b (?: historia | nhc | expediente | ficha ) \b [^\n.;]*+ $ )");
    constexpr std::size_t NEAR = 40;
    const std::string_view window = before(text, said.start, NEAR);
    if (7 <= digits && digits <= 10 && identity.occurs_in(window))
        return &rules::ES_DNI_LABELLED;
    return 5 <= digits && digits <= 10 && record.occurs_in(window) ? &rules::MRN : nullptr;
}

}

// As they are dictated: "seis cinco cuatro, veintiuno, cero nueve, ochenta y siete"
void find_dictated(std::string_view text, Matches& matches)
{
    static const Pattern pattern("(?i) \\b (?= [cdnoqstuv] ) " + NUMBER +
                                 R"( (?: [\h,…–-]{1,4} (?: y \h )? )" + NUMBER + R"( \b ){3,10}+ )");
    static const Pattern letter(
        R"( (?i) ^ [\h,]{1,3} (?: letra \h )? (?: [a-z] | be | ce | de | efe | ge | hache
        | jota | ka | ele | eme | ene | pe | cu | erre | ese | te | uve | equis | zeta ) \b )");
    for (const Match& match : pattern.find_all(text)) {
        Span said = match[0];
        const std::string digits = digits_of(text::lower(said.of(text)));
        const Rule* const rule = labelled(text, said, digits.size());
        if (rule == &rules::ES_DNI_LABELLED)
            if (const auto last = letter.find(after(text, said.end, 16)))
                said.end += last->front().end;
        if (rule)
            matches.push_back({rule, said});
        else if (digits.size() == 9 && digits[0] >= '6')
            matches.push_back({&rules::PHONE_ES_LABELLED, said});
    }
}

}
