/*
 * Tells numbers that count something from those that only label: dates, hours, telephone numbers
 * and names such as "tipo 2". The result is a place among the tokens: the one behind the label, or
 * the given start when no test finds a label. end_of_label tries its tests in order and the first
 * that fits decides, so moving one changes what the later ones get to see. Hours are left to
 * end_of_hour, which answers in the same way.
 */
#include "domain/spanish/figures/labels.h"

#include "core/text.h"

#include <algorithm>

namespace vellamor
{

namespace
{

constexpr std::string_view MONTHS[] = {
    "enero",      "febrero", "marzo",     "abril",     "mayo",      "junio",    "julio",    "agosto",
    "septiembre", "octubre", "noviembre", "diciembre", "january",   "february", "march",    "april",
    "may",        "june",    "july",      "august",    "september", "october",  "november", "december"};
constexpr std::string_view WEEKDAYS[] = {"lunes",   "martes",  "miercoles", "jueves",   "viernes",
                                         "sabado",  "sabados", "domingo",   "domingos", "abierto",
                                         "abierta", "abrimos", "abre",      "horario",  "horarios"};
// Their numbers are names: "diabetes tipo 2", "omega 3".
constexpr std::string_view NAMES[] = {"tipo",  "omega",  "fase",   "grado",    "estadio",  "type", "phase",
                                      "grade", "stage",  "tabla",  "figura",   "capitulo", "paso", "parte",
                                      "table", "figure", "numero", "episodio", "nivel",    "level"};
constexpr std::string_view CALLS[] = {"telefono", "telefonos", "tel",    "tfno",  "movil",    "whatsapp",
                                      "llama",    "llamar",    "llamad", "llame", "llamando", "llamen"};

// "8:30", "a las 9", "de 9 a 14 h" with the days of the week beside it.
std::size_t end_of_hour(const FigureWords& words, std::size_t at, std::size_t end)
{
    // Works for digits and words alike, and 24 itself still passes: "a las 24 h".
    const auto is_hour = [&](std::size_t place) {
        const auto number = words.number(place);
        return number && number->value <= 24;
    };
    if (!is_hour(at))
        return at;
    if (words[end] == ":" && end + 1 < words.tokens.size() && words.tokens[end + 1].figure)
        return end + 2;
    const bool follows_article =
        words.before(at) == "las" || (words.before(at) == "la" && words[at] == "una");
    constexpr std::string_view BEFORE_HOURS[] = {"a", "sobre", "hasta", "desde", "de", "hacia"};
    // "a las 9" ends behind the 9 and "a las 9 h" behind the "h". "a las 24 horas de la dosis" is
    // a span of time, so it gives back `at`. Other units fall through to the tests below.
    if (follows_article && is_one_of(words.before(at, 2), BEFORE_HOURS) && !words.people_near(end)) {
        const auto counted = words.unit(end);
        if (!counted || words[end] == "h" || words[end] == "horas")
            return counted && words.before(at, 2) == "a" && words[end + 1] == "de" ? at
                                                                                   : end + (counted ? 1 : 0);
    }
    const auto counted = words.unit(end);
    // The exact comparison of doubles holds because units.cpp computes the factor of an hour as
    // the same 1.0 / 24. Change both together.
    const bool tells_hours = counted && counted->kind == UnitKind::TIME && counted->factor == 1.0 / 24;
    if (counted && !tells_hours)
        return at;
    // "De dos a cuatro semanas"
    const auto next = words[end] == "a" ? words.number(end + 1) : std::nullopt;
    // The unit behind the second number counts for the first one too, so "dos" is an amount of
    // weeks here although no unit follows it directly.
    if (const auto shared = next ? words.unit(end + 1 + next->length) : std::nullopt;
        shared && shared->factor != 1.0 / 24)
        return at;
    constexpr std::size_t REACH = 9;
    const std::size_t first = at - std::min(at, REACH);
    // A bare number is an hour only with one of these words at most nine tokens before it or less
    // than nine behind its end. In "lunes de 9 a 14 h" the 9 ends at once, and the 14 takes its
    // "h" along.
    for (std::size_t near = first; near < std::min(end + REACH, words.tokens.size()); ++near)
        if (is_one_of(words[near], WEEKDAYS))
            return end + (tells_hours ? 1 : 0);
    return at;
}

}

std::size_t end_of_label(const FigureWords& words, std::size_t at, std::size_t end)
{
    const auto& figure = words.tokens[at].figure;
    const std::string_view before = words.before(at);
    // "1/ Lávate. 2/ Sécate."
    constexpr std::string_view ENDS[] = {"", ".", "?", "!", "»", ")", "…"};
    // A number or a unit behind the slash makes it a fraction or a rate, as in "1/2", and no item
    // of a list.
    if (figure && words[end] == "/" && is_one_of(before, ENDS) && !words.number(end + 1) &&
        !words.unit(end + 1))
        return end;
    // "3 de mayo" takes two more words, "3 mayo" one.
    if ((words[end] == "de" && is_one_of(words[end + 1], MONTHS)) || is_one_of(words[end], MONTHS))
        return end + (words[end] == "de" ? 2 : 1);
    if (words.is_year(at) || is_one_of(before, MONTHS))
        return end;
    const std::size_t hour = end_of_hour(words, at, end);
    // A number in words stops here with whatever the hour test said, since the tests below read
    // the figure.
    if (hour > at || !figure)
        return hour;
    if (is_confidence_level(words.text, *figure)) {
        const auto percent = words.unit(end);
        return end + (percent ? percent->length : 0);
    }
    if (!figure->percent && is_one_of(before, NAMES))
        return end;
    // "3/5/2024", and "91 123 45 67"
    std::size_t digits = 0;
    // Adds up the digits of all figures in a row, with "/" and "-" allowed between them. `last`
    // stays on a figure, so a sign behind the final one is not taken in.
    std::size_t next = at;
    std::size_t last = at;
    for (; next < words.tokens.size(); ++next)
        if (words.tokens[next].figure) {
            digits += static_cast<std::size_t>(
                std::ranges::count_if(words.tokens[next].figure->text, text::is_digit));
            last = next;
        } else if (words[next] != "/" && words[next] != "-") {
            break;
        }
    const bool is_date = words[end] == "/" && words[end + 2] == "/";
    // "91 123 45 67" has 2 + 3 + 2 + 2 = 9 digits, just enough. A unit or people behind the row
    // make it an amount, but a date with its two slashes needs neither check.
    if ((digits >= 9 && figure->decimals == 0 && !words.unit(last + 1) && !words.people_near(last + 1)) ||
        is_date)
        return last + 1;
    // "llama al 112" has its verb two words before the number. With a unit behind it, the number
    // is an amount after all.
    if (is_one_of(before, CALLS) || is_one_of(words.before(at, 2), CALLS) || before == "+")
        return words.unit(end) ? at : end;
    return at;
}

}
