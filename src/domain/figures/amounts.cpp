#include "domain/figures/amounts.h"

#include "core/text.h"
#include "domain/figures/units.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <span>

namespace vellamor
{

namespace
{

using Words = std::span<const std::string_view>;
using enum AmountKind;

constexpr std::string_view MONTHS[] = {
    "enero",      "febrero", "marzo",     "abril",     "mayo",      "junio",    "julio",    "agosto",
    "septiembre", "octubre", "noviembre", "diciembre", "january",   "february", "march",    "april",
    "may",        "june",    "july",      "august",    "september", "october",  "november", "december"};
constexpr std::string_view WEEKDAYS[] = {"lunes",   "martes",  "miercoles", "jueves",   "viernes",
                                         "sabado",  "sabados", "domingo",   "domingos", "abierto",
                                         "abierta", "abrimos", "abre",      "horario",  "horarios"};
// Their numbers are names: "diabetes tipo 2", "omega 3".
constexpr std::string_view NAMES[] = {"tipo",  "omega", "covid",  "fase",   "grado",    "estadio",  "type",
                                      "phase", "grade", "stage",  "tabla",  "figura",   "capitulo", "paso",
                                      "parte", "table", "figure", "numero", "episodio", "nivel",    "level"};
constexpr std::string_view CALLS[] = {"telefono", "telefonos", "tel",    "tfno",  "movil",    "whatsapp",
                                      "llama",    "llamar",    "llamad", "llame", "llamando", "llamen"};
constexpr std::string_view DIFFERENCES[] = {
    "mas",    "menos", "mayor",   "menor",    "mayores",  "menores",  "more",     "less",    "lower",
    "higher", "fewer", "greater", "superior", "inferior", "relative", "relativo", "relativa"};
// How words begin that tell of a change, before or behind its figure.
constexpr std::string_view CHANGES[] = {
    "reduc",  "disminu", "baj",     "aument",    "increment", "sub",      "suben",  "descen",
    "ascen",  "empeor",  "mejor",   "cae",       "caid",      "eficac",   "eficaz", "efectiv",
    "ahorr",  "recort",  "increas", "decreas",   "lower",     "rais",     "rose",   "fell",
    "declin", "improve", "efficac", "effective", "dupli",     "loss",     "lost",   "gain",
    "perdi",  "pierd",   "drop",    "cut",       "higher",    "multiplic"};
constexpr std::string_view FEW_PASSED[] = {"de",    "del",      "la",       "el",     "los",   "las",
                                           "of",    "the",      "all",      "our",    "una",   "un",
                                           "todos", "todas",    "risk",     "riesgo", "sus",   "in",
                                           "en",    "nuestros", "nuestras", "estas",  "estos", "those"};
// "a los 5 años" of follow-up is no age.
constexpr std::string_view COURSES[] = {"seguimiento", "tratamiento", "follow",
                                        "treatment",   "terapia",     "uso"};

bool is_one_of(std::string_view word, Words words)
{
    return std::ranges::find(words, word) != words.end();
}

bool begins_as(std::string_view word, Words beginnings)
{
    return std::ranges::any_of(beginnings,
                               [&](std::string_view beginning) { return word.starts_with(beginning); });
}

struct Part {
    double percent = 0;
    std::size_t length = 0;
};

class Reader
{
public:
    Reader(std::string_view text, TextLanguage language)
        : text(text), language(language), tokens(figure_tokens(text, language))
    {
    }

    std::vector<Amount> read()
    {
        for (std::size_t at = 0; at < tokens.size();) {
            const std::size_t end = read_at(at);
            at = std::max(end, at + 1);
        }
        return std::move(amounts);
    }

private:
    std::string_view word(std::size_t at) const
    {
        return at < tokens.size() ? std::string_view(tokens[at].word) : std::string_view();
    }

    // Nothing before the beginning of the text.
    std::string_view word_before(std::size_t at, std::size_t distance = 1) const
    {
        return at >= distance ? word(at - distance) : std::string_view();
    }

    std::optional<Unit> unit(std::size_t at) const { return unit_at({word(at), word(at + 1)}); }

    // Returns where to read on, or the same place when nothing begins there.
    std::size_t read_at(std::size_t at)
    {
        if (const auto part = part_at(at))
            return add_share(at, at + part->length, *part);
        if (const std::size_t end = read_without_number(at); end > at)
            return end;
        const auto number = number_at(tokens, at, language);
        return number ? read_number(at, *number) : at;
    }

    // "la mitad", "dos tercios", "uno de cada tres", "a quarter of".
    std::optional<Part> part_at(std::size_t at) const
    {
        // "Dóblalo por la mitad."
        if (word(at) == "mitad" && word_before(at, 2) != "por")
            return Part{50, 1};
        if (word(at) == "half" && word(at + 1) != "a" && word(at + 1) != "an" && word(at + 1) != "life" &&
            !unit(at + 1))
            return Part{50, 1};
        const bool is_article = word(at) == "la" || word(at) == "el";
        const auto number =
            is_article ? std::optional(ReadNumber{.value = 1, .length = 1}) : number_at(tokens, at, language);
        if (!number || number->value <= 0)
            return std::nullopt;
        std::size_t next = at + number->length;
        // "6 casos por cada 10.000 mujeres"
        if (is_people(word(next)) &&
            (word(next + 1) == "por" || word(next + 1) == "de" || word(next + 1) == "per"))
            ++next;
        if (const auto whole = whole_at(next); whole && !is_article)
            if (const auto all = number_at(tokens, next + *whole, language);
                all && all->value >= number->value)
                return Part{100 * number->value / all->value, next - at + *whole + all->length};
        const std::size_t name = next + (word(next) == "-" ? 1 : 0);
        // "one third had", "fell by a third", but "a third dose"
        const bool is_part = language == TextLanguage::ENGLISH &&
                             ((number->in_words && word(at) != "a") || word_before(at) == "by");
        const auto [divisor, length] = divisor_at(name, is_part);
        return divisor > number->value
                   ? std::optional(Part{100 * number->value / divisor, name + length - at})
                   : std::nullopt;
    }

    // What stands between the two numbers of "3 de cada 10", "1 in 10" and "5 por cada 1000".
    std::optional<std::size_t> whole_at(std::size_t at) const
    {
        if ((word(at) == "de" || word(at) == "por") && word(at + 1) == "cada")
            return 2;
        if (word(at) == "out" && word(at + 1) == "of")
            return 2;
        const auto all = number_at(tokens, at + 1, language);
        if (!all)
            return std::nullopt;
        // "31 of 92 leaflets", but "3 de 2024"
        const bool is_count =
            at > 0 && tokens[at - 1].figure && tokens[at + 1].figure && !is_year(at + 1) && all->value > 1;
        if ((word(at) == "of" || word(at) == "de") && is_count)
            return 1;
        const bool is_power = all->value >= 100 && std::fmod(std::log10(all->value), 1) == 0;
        if ((word(at) == "per" || word(at) == "por") && is_power && !unit(at))
            return 1;
        const auto counted = unit(at + 1 + all->length);
        if (word(at) == "in" && all->value > 1 && !is_year(at + 1) &&
            !(counted && counted->kind == UnitKind::TIME))
            return 1;
        return std::nullopt;
    }

    // By how much a part divides, and how many words its name has.
    std::pair<double, std::size_t> divisor_at(std::size_t at, bool is_part) const
    {
        constexpr std::tuple<std::string_view, std::string_view, double> PARTS[] = {
            {"tercer", "third", 3}, {"tercio", "thirds", 3}, {"cuart", "quarter", 4},
            {"quint", "fifth", 5},  {"sext", "sixth", 6},    {"decim", "tenth", 10}};
        for (const auto& [spanish, english, divisor] : PARTS) {
            if (!word(at).starts_with(spanish) && !word(at).starts_with(english))
                continue;
            if (word(at + 1) == "parte" || word(at + 1) == "partes")
                return {divisor, 2};
            // "un cuarto de hora" is a time, "a third dose" comes after the second.
            const bool has_whole = word(at + 1) == "of" || (word(at + 1) == "de" && !unit(at + 2)) ||
                                   (word(at + 1) == "de" && is_people(word(at + 2)));
            if (word(at).starts_with("tercio") || has_whole || is_part)
                return {divisor, 1};
        }
        return {0, 0};
    }

    // "el doble", "se duplica", "media hora", "año y medio", "once daily"
    std::size_t read_without_number(std::size_t at)
    {
        constexpr std::pair<std::string_view, double> TIMES[] = {
            {"doble", 2},  {"duplic", 2},  {"twice", 2}, {"double", 2},   {"doubl", 2},
            {"triple", 3}, {"triplic", 3}, {"tripl", 3}, {"halved", 0.5}, {"halves", 0.5}};
        if (language == TextLanguage::ENGLISH && (word(at) == "once" || word(at) == "twice"))
            if (const double days = days_of_rate(at + 1); days > 0) {
                add(at, at + 1, MEASURE, word(at) == "once" ? 1 : 2, {UnitKind::TIMES, "vez"}).per_days =
                    days;
                return at + 1;
            }
        for (const auto& [beginning, times] : TIMES)
            if (word(at).starts_with(beginning) && word(at + 1) != "blind" && word(at + 2) != "blind") {
                add(at, at + 1, CHANGE, times, {UnitKind::PERCENT, "%"}).value = std::abs(times - 1) * 100;
                return at + 1;
            }
        const bool is_half = word(at) == "medio" || word(at) == "media" || word(at) == "half";
        // "half an hour", "every half hour"
        const bool has_article = word(at) == "half" && (word(at + 1) == "an" || word(at + 1) == "a");
        const std::size_t counted = at + (is_half ? 1 : 0) + (has_article ? 1 : 0);
        const auto found = unit(counted);
        if (!found || found->kind == UnitKind::PEOPLE || found->kind == UnitKind::PERCENT)
            return at;
        const std::size_t end = counted + found->length;
        if (is_half) {
            add(at, end, MEASURE, 0.5, *found);
            return end;
        }
        // "año y medio"
        if (found->kind == UnitKind::TIME && has_half(end)) {
            add(at, end + 2, MEASURE, 1.5, *found);
            return end + 2;
        }
        return read_one_time(at);
    }

    // "al año", "cada semana": how often, or after how long. Both are said so often that they are no figures.
    std::size_t read_one_time(std::size_t at)
    {
        constexpr std::string_view BEFORE[] = {"al", "cada", "por", "per", "every", "la"};
        const auto time = unit(at);
        if (!time || time->kind != UnitKind::TIME || !is_one_of(word_before(at), BEFORE))
            return at;
        add(at, at + 1, MEASURE, 1, *time).is_loose = true;
        Amount& rate = add(at, at + 1, MEASURE, 1, {UnitKind::TIMES, "vez"});
        rate.per_days = time->factor;
        rate.is_loose = true;
        return at + 1;
    }

    bool has_half(std::size_t at) const
    {
        return word(at) == "y" && (word(at + 1) == "medio" || word(at + 1) == "media");
    }

    std::size_t read_number(std::size_t at, const ReadNumber& read)
    {
        ReadNumber number = read;
        std::size_t end = at + number.length;
        if (const std::size_t label_end = end_of_label(at, end); label_end > at) {
            add(at, label_end, LABEL, number.value, {}).is_loose = number.in_words;
            return label_end;
        }
        if (has_half(end) || (word(end) == "and" && word(end + 1) == "a" && word(end + 2) == "half")) {
            number.value += 0.5;
            end += word(end) == "and" ? 3 : 2;
        }
        // "three or more times a day"
        if ((word(end) == "or" || word(end) == "o") && (word(end + 1) == "more" || word(end + 1) == "mas") &&
            unit(end + 2))
            end += 2;
        auto found = unit(end + (word(end) == "-" ? 1 : 0));
        if (found) {
            end += found->length + (word(end) == "-" ? 1 : 0);
            if (found->kind == UnitKind::TIME && has_half(end)) {
                number.value += 0.5;
                end += 2;
            }
            // "tres cuartos de hora" is read with its parts; "mg/dl" and "10 mg/kg" measure something else.
        } else {
            found = shared_unit(end);
        }
        if (!found)
            found = people_near(end);
        const bool is_article = number.in_words && number.value == 1 && number.length == 1;
        if (found && found->kind == UnitKind::PERCENT) {
            Amount& amount = add(at, end, kind_of_share(at, end), number.value, *found);
            amount.rounding = number.rounding * found->factor;
            return end;
        }
        if (found && found->kind == UnitKind::TIMES && is_one_of(word(end), DIFFERENCES)) {
            add(at, end, CHANGE, number.value, {UnitKind::PERCENT, "%"}).value =
                std::abs(number.value - 1) * 100;
            return end;
        }
        const double per_days = found && found->kind != UnitKind::PEOPLE ? days_of_rate(end) : 0;
        if (is_article && !(found && counts_with_article(at, *found, per_days)))
            return at;
        if (!found) {
            Amount& amount = add(at, end, is_age(at, end, found) ? AGE : COUNT, number.value, {});
            amount.rounding = number.rounding;
            amount.is_loose = number.in_words;
            return end;
        }
        const bool is_time = found->kind == UnitKind::TIME;
        if (is_time && (word_before(at) == "cada" || word_before(at) == "every")) {
            // "cada 8 horas" is three times a day.
            Amount& amount = add(at - 1, end, MEASURE, number.value, {UnitKind::TIMES, "vez"});
            amount.value = 1;
            amount.per_days = number.value * found->factor;
            return end;
        }
        const AmountKind kind = is_time && is_age(at, end, found)                                   ? AGE
                                : found->kind == UnitKind::PEOPLE || found->kind == UnitKind::TIMES ? COUNT
                                                                                                    : MEASURE;
        Amount& amount = add(at, end, kind, number.value, *found);
        amount.rounding = number.rounding * found->factor;
        amount.per_days = per_days;
        // "dos días a la semana" is twice.
        if (is_time && found->factor == 1 && per_days > 1)
            amount.unit = "vez";
        if (word(end) == "/" && found->kind == UnitKind::MEASURE && per_days == 0)
            if (const auto divisor = unit(end + 1)) {
                amount.unit += fmt::format("/{}", divisor->name);
                amount.value /= divisor->factor;
                amount.rounding /= divisor->factor;
            }
        return end;
    }

    // "un año" tells how long, "un día" mostly just that it was some day; "una pastilla al día" is a dose.
    bool counts_with_article(std::size_t at, const Unit& unit, double per_days) const
    {
        constexpr std::string_view BEFORE_TIMES[] = {"en",    "durante", "tras",  "hace",   "cada",   "por",
                                                     "menos", "mas",     "for",   "after",  "within", "over",
                                                     "in",    "than",    "every", "during", "dentro", "de"};
        if (unit.kind == UnitKind::TIME) {
            const bool is_long = unit.factor >= 1.0 / 24 && unit.factor != 1;
            return (is_long && language == TextLanguage::SPANISH && word(at) != "uno") ||
                   is_one_of(word_before(at), BEFORE_TIMES) || word(at) == "one";
        }
        return per_days > 0 || unit.kind == UnitKind::MEASURE;
    }

    // The "10" of "10 a 20 mg" and of "10 or 20 mg" is told in the same unit.
    std::optional<Unit> shared_unit(std::size_t at) const
    {
        constexpr std::string_view JOINTS[] = {"-",  "–",   "a",  "y", "o", "u",
                                               "to", "and", "or", "/", ",", "al"};
        if (!is_one_of(word(at), JOINTS))
            return std::nullopt;
        std::size_t next = at + 1;
        while (word(next) == "el" || word(next) == "los" || word(next) == "las" || word(next) == "o" ||
               word(next) == "or")
            ++next;
        const auto number = number_at(tokens, next, language);
        return number && number->value > 1 ? unit(next + number->length) : std::nullopt;
    }

    // "1200 participantes", "500 older adults"
    std::optional<Unit> people_near(std::size_t at) const
    {
        for (std::size_t next = at; next < at + 3 && word(next).size() > 2; ++next)
            if (is_people(word(next)))
                return Unit{UnitKind::PEOPLE, "persona"};
            else if (is_one_of(word(next), FEW_PASSED))
                break;
        return std::nullopt;
    }

    // "al día", "por semana", "diarios", "400 mg de ibuprofeno al día", "/día". 0 when none follows.
    double days_of_rate(std::size_t at) const
    {
        constexpr std::size_t REACH = 5;
        constexpr std::tuple<std::string_view, std::string_view, double> RATES[] = {
            {"diari", "daily", 1},
            {"semanal", "weekly", 7},
            {"mensual", "monthly", 365.25 / 12},
            {"anual", "yearly", 365.25}};
        constexpr std::string_view PER[] = {"al", "por", "a", "cada", "/", "per", "each", "every", "an"};
        for (std::size_t next = at; next < std::min(at + REACH, tokens.size()); ++next) {
            for (const auto& [spanish, english, days] : RATES)
                if (word(next).starts_with(spanish) || word(next) == english)
                    return days;
            if (is_one_of(word(next), PER)) {
                const auto time = unit(next + 1 + (word(next + 1) == "la" ? 1 : 0));
                if (time && time->kind == UnitKind::TIME)
                    return time->factor;
            }
            if (tokens[next].figure || word(next) == "," || word(next) == "." || word(next) == ";" ||
                word(next) == "(")
                break;
            const auto another = number_at(tokens, next, language);
            if (another && another->value > 1)
                break;
        }
        return 0;
    }

    // Shares of people say so in the next words; changes in those around.
    AmountKind kind_of_share(std::size_t at, std::size_t end) const
    {
        if (is_one_of(word(end), DIFFERENCES))
            return CHANGE;
        std::size_t next = end;
        while (next < end + 4 && is_one_of(word(next), FEW_PASSED))
            ++next;
        if (next > end && (is_people(word(next)) || word(next) == "mayores" || word(next) == "menores"))
            return SHARE;
        for (std::size_t near = next; near < next + 2 && word(near) != ","; ++near)
            if (begins_as(word(near), CHANGES) || is_one_of(word(near), DIFFERENCES))
                return CHANGE;
            else if (is_people(word(near)))
                return SHARE;
        // "del 12 % al 8 %" tells where something stands.
        constexpr std::string_view LEVELS[] = {"al", "el", "in", "del", "to", "from"};
        const std::string_view article = word_before(at);
        const bool tells_level = is_one_of(article, LEVELS);
        constexpr std::size_t REACH = 9;
        for (std::size_t distance = 1; distance <= std::min(at, REACH); ++distance) {
            const std::string_view before = word_before(at, distance);
            if (before == "." || before == ";" || before == "?" || before == "!" ||
                (tokens[at - distance].figure && !tells_level))
                break;
            if (begins_as(before, CHANGES))
                return tells_level ? PERCENTAGE : CHANGE;
        }
        return article == "al" || article == "el" || article == "in" ? SHARE : PERCENTAGE;
    }

    bool is_age(std::size_t at, std::size_t end, const std::optional<Unit>& counted) const
    {
        constexpr std::string_view AFTER[] = {"old", "older", "edad", "age", "younger"};
        constexpr std::string_view BEFORE[] = {"mayores", "menores", "mayor", "menor",   "edad",
                                               "aged",    "age",     "older", "younger", "tiene",
                                               "tienes",  "tengo",   "tenia", "cumplir", "cumples"};
        constexpr std::string_view BETWEEN[] = {
            "de",   "los", "entre", "a", "y", "o", "mas", "menos", "than", "to",   "and",  "-",     "–",
            "from", "los", "with",  "≥", "≤", ">", "<",   "con",   "of",   "over", "anos", "hasta", "under"};
        for (std::size_t next = end; next < end + 3; ++next)
            if (is_one_of(word(next), AFTER))
                return true;
        if (word_before(at) == "los" && word_before(at, 2) == "a") {
            for (std::size_t next = end; next < end + 3; ++next)
                if (is_one_of(word(next), COURSES))
                    return false;
            return counted && counted->factor > 300;
        }
        // "bebés de 6 meses" are that old, "adults over 12 weeks" were watched.
        const bool is_long =
            counted && (counted->factor > 300 || (counted->factor > 30 && word_before(at) == "de"));
        constexpr std::size_t REACH = 8;
        bool is_joined = false;
        for (std::size_t distance = 1; distance <= std::min(at, REACH); ++distance) {
            const std::string_view before = word_before(at, distance);
            if (is_one_of(before, BEFORE))
                return true;
            if (is_people(before))
                return is_joined && is_long;
            if (!tokens[at - distance].figure && !is_one_of(before, BETWEEN))
                return false;
            is_joined = true;
        }
        return false;
    }

    bool is_year(std::size_t at) const
    {
        return at < tokens.size() && tokens[at].figure && vellamor::is_year(*tokens[at].figure) &&
               !unit(at + 1);
    }

    // Dates, hours of the day, telephone numbers and names; the same place when it is none.
    std::size_t end_of_label(std::size_t at, std::size_t end) const
    {
        const auto& figure = tokens[at].figure;
        const std::string_view before = word_before(at);
        if ((word(end) == "de" && is_one_of(word(end + 1), MONTHS)) || is_one_of(word(end), MONTHS))
            return end + (word(end) == "de" ? 2 : 1);
        if (is_year(at) || is_one_of(before, MONTHS))
            return end;
        const std::size_t hour = end_of_hour(at, end);
        if (hour > at || !figure)
            return hour;
        if (is_confidence_level(text, *figure)) {
            const auto percent = unit(end);
            return end + (percent ? percent->length : 0);
        }
        if (!figure->percent && is_one_of(before, NAMES))
            return end;
        // "3/5/2024", and "91 123 45 67"
        std::size_t digits = 0;
        std::size_t next = at;
        std::size_t last = at;
        for (; next < tokens.size(); ++next)
            if (tokens[next].figure) {
                digits += static_cast<std::size_t>(
                    std::ranges::count_if(tokens[next].figure->text, text::is_digit));
                last = next;
            } else if (word(next) != "/" && word(next) != "-") {
                break;
            }
        const bool is_date = word(end) == "/" && word(end + 2) == "/";
        if ((digits >= 9 && figure->decimals == 0 && !unit(last + 1) && !people_near(last + 1)) || is_date)
            return last + 1;
        if (is_one_of(before, CALLS) || is_one_of(word_before(at, 2), CALLS) || before == "+")
            return unit(end) ? at : end;
        return at;
    }

    // "8:30", "a las 9", "de 9 a 14 h" with the days of the week beside it.
    std::size_t end_of_hour(std::size_t at, std::size_t end) const
    {
        const auto is_hour = [&](std::size_t place) {
            const auto number = number_at(tokens, place, language);
            return number && number->value <= 24;
        };
        if (!is_hour(at))
            return at;
        if (word(end) == ":" && is_number(end + 1))
            return end + 2;
        const bool follows_article =
            word_before(at) == "las" || (word_before(at) == "la" && word(at) == "una");
        constexpr std::string_view BEFORE_HOURS[] = {"a", "sobre", "hasta", "desde", "de", "hacia"};
        if (follows_article && is_one_of(word_before(at, 2), BEFORE_HOURS) && !people_near(end)) {
            const auto counted = unit(end);
            if (!counted || word(end) == "h" || word(end) == "horas")
                return counted && word_before(at, 2) == "a" && word(end + 1) == "de"
                           ? at
                           : end + (counted ? 1 : 0);
        }
        const auto counted = unit(end);
        const bool tells_hours = counted && counted->kind == UnitKind::TIME && counted->factor == 1.0 / 24;
        if (counted && !tells_hours)
            return at;
        constexpr std::size_t REACH = 9;
        const std::size_t first = at - std::min(at, REACH);
        for (std::size_t near = first; near < std::min(end + REACH, tokens.size()); ++near)
            if (is_one_of(word(near), WEEKDAYS))
                return end + (tells_hours ? 1 : 0);
        return at;
    }

    bool is_number(std::size_t at) const { return at < tokens.size() && tokens[at].figure.has_value(); }

    std::size_t add_share(std::size_t at, std::size_t end, const Part& part)
    {
        // "la mitad de infartos" compares, "la mitad de los infartos" counts.
        constexpr std::string_view WHOLES[] = {"los",      "las",   "la",    "el",   "quienes", "nuestros",
                                               "nuestras", "the",   "all",   "cada", "esos",    "esas",
                                               "estos",    "estas", "todos", "todas"};
        const bool is_compared =
            word(end) == "de" && !is_one_of(word(end + 1), WHOLES) && !is_people(word(end + 1));
        const bool is_level = is_compared ||
                              (at > 2 && (word_before(at) == "a" || word_before(at, 2) == "a")) ||
                              word(end) == "menos" || word(end) == "as";
        const AmountKind kind = kind_of_share(at, end);
        Amount& amount = add(at, end,
                             is_level && kind != SHARE ? CHANGE
                             : kind == PERCENTAGE      ? SHARE
                                                       : kind,
                             part.percent, {UnitKind::PERCENT, "%"});
        // Who says "uno de cada tres" counts roughly.
        constexpr double ROUGH = 0.1;
        constexpr double MOST = 3.5;
        amount.rounding = std::min(MOST, part.percent * ROUGH);
        return end;
    }

    Amount& add(std::size_t at, std::size_t end, AmountKind kind, double number, const Unit& unit)
    {
        const std::size_t start = tokens[at].start;
        const std::size_t behind = tokens[end - 1].end;
        return amounts.emplace_back(Amount{.kind = kind,
                                           .text = std::string(text.substr(start, behind - start)),
                                           .start = start,
                                           .end = behind,
                                           .number = number,
                                           .value = number * unit.factor,
                                           .unit = std::string(unit.name)});
    }

    std::string_view text;
    TextLanguage language;
    std::vector<FigureToken> tokens;
    std::vector<Amount> amounts;
};

bool is_percent(const Amount& amount)
{
    return amount.unit == "%";
}

}

std::vector<Amount> read_amounts(std::string_view text, TextLanguage language)
{
    return Reader(text, language).read();
}

bool has_same_value(const Amount& known, const Amount& amount)
{
    constexpr double TINY = 1e-6;
    if (is_percent(known) != is_percent(amount))
        return false;
    if (known.unit.empty() || amount.unit.empty())
        return std::abs(known.number - amount.number) < TINY;
    if (known.unit != amount.unit)
        return false;
    const bool have_rates = known.per_days > 0 && amount.per_days > 0;
    const double one = have_rates ? known.value / known.per_days : known.value;
    const double other = have_rates ? amount.value / amount.per_days : amount.value;
    // Nobody means other times by "tres meses" and "doce semanas".
    constexpr double WEEK = 7;
    constexpr double LIKE = 0.09;
    const bool are_long = amount.unit == "día" && one >= WEEK && other >= WEEK;
    const bool are_told_alike =
        std::abs(known.number * amount.value - amount.number * known.value) < TINY * other;
    // Nor does "media hora" mean thirty minutes sharp.
    constexpr double HALF = 0.15;
    const bool is_half = amount.unit == "día" && amount.number == 0.5;
    const double reach = are_told_alike ? amount.rounding
                         : is_half      ? HALF * other
                         : are_long     ? LIKE * other
                                        : 0;
    return std::abs(one - other) <= reach + 1e-3 * other + TINY;
}

bool bears_out(const Amount& known, const Amount& amount)
{
    const bool are_mixed =
        (known.kind == SHARE && amount.kind == CHANGE) || (known.kind == CHANGE && amount.kind == SHARE);
    return !are_mixed && has_same_value(known, amount);
}

std::vector<Amount> amounts_missing_from(const std::vector<Amount>& reference,
                                         const std::vector<Amount>& amounts)
{
    std::vector<Amount> missing;
    std::ranges::copy_if(amounts, std::back_inserter(missing), [&](const Amount& amount) {
        return !amount.is_loose &&
               std::ranges::none_of(reference, [&](const Amount& known) { return bears_out(known, amount); });
    });
    return missing;
}

}
