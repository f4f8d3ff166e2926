#include "core/text.h"
#include "privacy/detector/number_words.h"
#include "privacy/detector/passes.h"
#include "privacy/detector/phone_words.h"
#include "privacy/detector/rules.h"
#include "privacy/detector/surroundings.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// Several numbers in a row, as people dictate them: "seis cinco cuatro, veintiuno, cero nueve".
struct SaidRow {
    Span span;
    std::string digits;
    // "treinta y uno" is one, "cero uno" are two.
    std::size_t numbers = 0;
};

const std::string SIGN = R"( (?: gui[oó]n | raya | barra | punto ) )";
const std::string GAP = R"( [\h,…–-]{1,4} )";

// "treinta y uno" is 31, "seiscientos cuatro" 604, "cuatro millones ciento ochenta mil dos" 4180002: what one
// number can't go on with begins the next.
class SaidDigits
{
public:
    explicit SaidDigits(std::string_view text)
    {
        std::size_t end = 0;
        for (const std::string_view word : text::words(text)) {
            const std::size_t start = word.data() - text.data();
            // "treinta, cuatro"
            if (text.substr(end, start - end).find(',') != std::string_view::npos && room < 1000)
                finish();
            end = start + word.size();
            add(word);
        }
        finish();
    }

    std::string digits;
    std::size_t numbers = 0;

private:
    void finish()
    {
        if (!is_begun)
            return;
        digits += std::to_string(number + group);
        ++numbers;
        number = group = 0;
        room = 0;
        is_begun = false;
    }

    // Of a number below a thousand, where as much must still be open.
    void put(std::uint64_t value, std::uint64_t next_room)
    {
        if (!is_begun || value >= room)
            finish();
        group += value;
        room = next_room;
        is_begun = true;
    }

    void add(std::string_view word)
    {
        static constexpr std::string_view units[] = {"cero", "uno",   "dos",     "tres",  "cuatro", "cinco",
                                                     "seis", "siete", "ocho",    "nueve", "diez",   "once",
                                                     "doce", "trece", "catorce", "quince"};
        static constexpr std::string_view tens[] = {"dieci",   "veint",   "treinta", "cuarenta", "cincuenta",
                                                    "sesenta", "setenta", "ochenta", "noventa"};
        static constexpr std::string_view hundreds[] = {"cien",  "dosc",  "tresc", "cuatroc", "quinientos",
                                                        "seisc", "setec", "ochoc", "novec"};
        const auto unit_of = [](std::string_view name) -> std::uint64_t {
            return std::ranges::find(units, name) - units;
        };
        const auto begins = [&](std::span<const std::string_view> names) -> std::uint64_t {
            const auto name = std::ranges::find_if(names, [&](auto name) { return word.starts_with(name); });
            return name == names.end() ? 0 : name - names.begin() + 1;
        };

        if (text::is_digit(word.front())) {
            finish();
            digits += word;
            ++numbers;
        } else if (word == "cero") {
            finish();
            digits += '0';
            ++numbers;
        } else if (const std::uint64_t unit = unit_of(word); unit < std::size(units)) {
            put(unit, 0);
        } else if (word == "mil" || word.starts_with("mill")) {
            const std::uint64_t size = word == "mil" ? 1000 : 1'000'000;
            if (is_begun && number > 0 && number % (size * 1000) != 0)
                finish();
            number += std::max<std::uint64_t>(group, 1) * size;
            group = 0;
            room = 1000;
            is_begun = true;
        } else if (const std::uint64_t hundred = begins(hundreds)) {
            put(hundred * 100, 100);
        } else if (const std::uint64_t ten = begins(tens)) {
            const std::string_view rest = word.substr(tens[ten - 1].size() + (ten == 2));
            const std::uint64_t last = rest.empty() ? 0 : unit_of(text::without_marks(rest));
            put(ten * 10 + (last < 10 ? last : 0), rest.empty() && ten > 1 ? 10 : 0);
        }
    }

    std::uint64_t number = 0;
    std::uint64_t group = 0;
    // What follows must be below it to belong to the same number.
    std::uint64_t room = 0;
    bool is_begun = false;
};

// Behind a label the digits may be said in any way: "su dni es el cuarenta y cuatro, dieciocho, noventa y
// seis, cero dos, erre".
const Rule* labelled(std::string_view text, const SaidRow& said)
{
    static const struct {
        const Rule& rule;
        Pattern label;
        std::size_t fewest;
        std::size_t most;
    } labels[] = {
        {rules::ES_DNI_LABELLED,
         Pattern(
             R"( (?i) \b (?: dni | nif | nie | rut | run | curp | documento | carn[eé]t? | c[eé]dula | pasaporte ) \b
            [^\n.;]*+ $ )"),
         6, 13},
        {rules::HEALTH_CARD,
         Pattern(
             R"( (?i) \b (?: tarjeta | cip | sip | nuhsa | nuss | p[oó]liza | afiliaci[oó]n ) \b [^\n.;]*+ $ )"),
         6, 16},
        {rules::MRN,
         Pattern(R"( (?i) \b (?: historia | nhc | expediente | ficha | r[eé]cord ) \b [^\n.;]*+ $ )"), 5, 10},
    };

    constexpr std::size_t NEAR = 40;
    const std::string_view window = before(text, said.span.start, NEAR);
    for (const auto& [rule, label, fewest, most] : labels)
        // "la historia de ciento veinte mil personas"
        if (fewest <= said.digits.size() && said.digits.size() <= most &&
            (said.numbers > 1 || &rule == &rules::ES_DNI_LABELLED) && label.occurs_in(window))
            return &rule;
    constexpr std::size_t FEWEST = 8;
    constexpr std::size_t MOST = 11;
    return said.numbers > 2 && FEWEST <= said.digits.size() && said.digits.size() <= MOST &&
                   is_called_phone(text, said.span.start)
               ? &rules::PHONE_ES_LABELLED
               : nullptr;
}

// "la curp es equis i erre jota dieciséis doce doce hache…", "serie siete efe cero cero tres"
void find_spelled(std::string_view text, Matches& matches)
{
    static const std::string LETTER =
        R"( (?: [a-z] | be | ce | de | efe | ge | hache | jota | ka | ele | eme | ene | eñe
        | pe | cu | erre? | ese | te | uve | ve | equis | zeta ) )";
    static const std::string PART =
        "(?: " + NUMBER_WORD + " | " + LETTER + " | " + SIGN + R"( | \d{1,4} ) \b )";
    static const Pattern pattern(
        R"( (?i) \b ( curp | tarjeta | cip | sip | nuhsa | serie | matr[ií]cula | placa | pasaporte | nie | rfc | expediente
        | historia ) \b [^.;:\n\d]{0,28}? (?: [\h,:] ){1,2} ( )" +
        PART + " (?: " + GAP + PART + " ){5,24}+ )");
    static const Pattern letter("(?i) \\b " + LETTER + " \\b");
    constexpr std::size_t FEWEST = 4;
    for (const Match& match : pattern.find_all(text)) {
        const std::string spelled = text::lower(match[2].of(text));
        if (SaidDigits(spelled).digits.size() < FEWEST || !letter.occurs_in(spelled))
            continue;
        const std::string label = text::lower(match[1].of(text));
        const bool is_thing = label == "serie" || label == "placa" || label.starts_with("matr");
        const bool is_card = label == "tarjeta" || label == "cip" || label == "sip" || label == "nuhsa";
        const bool is_record = label == "historia" || label == "expediente";
        matches.push_back({is_thing    ? &rules::NUMBER_JUDGED
                           : is_card   ? &rules::HEALTH_CARD
                           : is_record ? &rules::MRN
                                       : &rules::NATIONAL_ID,
                           match[2]});
    }
}

std::vector<SaidRow> said_rows(std::string_view text)
{
    static const Pattern pattern("(?i) \\b (?: " + NUMBER_WORD + " | \\d{1,4} (?= " + GAP +
                                 " (?: " + NUMBER_WORD + " | " + SIGN + " ) \\b ) ) (?: " + GAP +
                                 " (?: y \\h )? (?: " + SIGN + " " + GAP + " )? (?: " + NUMBER_WORD +
                                 " | \\d{1,4} ) \\b ){1,15}+");
    // "h e v a cuarenta y ocho cero dos m o c r s r"
    static const Pattern letters_before(R"( (?i) (?: \b [a-z] \h ){3,8} $ )");
    static const Pattern letters_behind(R"( (?i) ^ (?: \h [a-z] \b ){3,8} )");
    static const Pattern sign("(?i) \\b " + SIGN + " \\b");
    constexpr std::size_t FEWEST = 3;
    constexpr std::size_t LONG = 7;
    constexpr std::size_t MOST_LETTERS = 16;
    std::vector<SaidRow> rows;
    for (const Match& match : pattern.find_all(text)) {
        Span span = match[0];
        SaidDigits said(text::lower(span.of(text)));
        if (said.numbers < FEWEST && said.digits.size() < LONG && !sign.occurs_in(span.of(text)))
            continue;
        if (const auto letters = letters_before.find(before(text, span.start, MOST_LETTERS)))
            span.start -= letters->front().size();
        if (const auto letters = letters_behind.find(after(text, span.end, MOST_LETTERS)))
            span.end += letters->front().end;
        rows.push_back({span, std::move(said.digits), said.numbers});
    }
    return rows;
}

// Not "ocho, diez o doce veces", "dos millones", "cien mil"
bool may_identify(std::string_view text, const SaidRow& said)
{
    static const Pattern amount(R"( (?i) \b (?: mil | mill[oó]n | millones ) \b )");
    constexpr std::size_t FEWEST_NUMBERS = 4;
    constexpr std::size_t FEWEST_DIGITS = 5;
    return said.digits.size() >= FEWEST_DIGITS + (said.numbers < FEWEST_NUMBERS) &&
           !amount.occurs_in(said.span.of(text));
}

}

void find_dictated(std::string_view text, Matches& matches)
{
    static const Pattern letter(
        R"( (?i) ^ [\h,]{1,3} (?: letra \h )? (?: [a-z] | be | ce | de | efe | ge | hache
        | jota | ka | ele | eme | ene | pe | cu | erre | ese | te | uve | equis | zeta ) \b )");
    constexpr std::size_t FEWEST = 4;
    for (const SaidRow& said : said_rows(text)) {
        Span span = said.span;
        const Rule* const rule = labelled(text, said);
        if (rule == &rules::ES_DNI_LABELLED)
            if (const auto last = letter.find(after(text, span.end, 16)))
                span.end += last->front().end;
        if (rule)
            matches.push_back({rule, span});
        else if (said.digits.size() == 9 && said.digits[0] >= '6' && said.numbers >= FEWEST)
            matches.push_back({&rules::PHONE_ES_LABELLED, span});
        else if (may_identify(text, said))
            matches.push_back({&rules::SAID_NUMBER, span});
    }
    find_spelled(text, matches);
}

}
