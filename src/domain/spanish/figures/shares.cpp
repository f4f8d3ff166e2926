/*
 * Reads shares told in words as percentages, and decides what a percentage stands for: a share of
 * people, a change, or neither of these for certain. part_at puts a count over its whole, with
 * whole_at finding what joins the two and divisor_at the names of fractions. kind_of_share looks
 * at the words right behind the percentage first and then back through the sentence, and its first
 * match decides. Its order is therefore part of the result.
 */
#include "domain/spanish/figures/shares.h"

#include <algorithm>
#include <cmath>

namespace vellamor
{

namespace
{

using enum AmountKind;

// How words begin that tell of a change, before or behind its figure.
constexpr std::string_view CHANGES[] = {
    "reduc",  "disminu", "baj",     "aument",    "increment", "sub",      "suben",  "descen",
    "ascen",  "empeor",  "mejor",   "cae",       "caid",      "eficac",   "eficaz", "efectiv",
    "ahorr",  "recort",  "increas", "decreas",   "lower",     "rais",     "rose",   "fell",
    "declin", "improve", "efficac", "effective", "dupli",     "loss",     "lost",   "gain",
    "perdi",  "pierd",   "drop",    "cut",       "higher",    "multiplic"};

bool tells_change(std::string_view word)
{
    // Compares beginnings, so "reduc" covers "reduce", "reducen" and "reduccion" alike.
    return std::ranges::any_of(CHANGES,
                               [&](std::string_view beginning) { return word.starts_with(beginning); });
}

// What stands between the two numbers of "3 de cada 10", "1 in 10" and "5 por cada 1000".
std::optional<std::size_t> whole_at(const FigureWords& words, std::size_t at)
{
    // The result is how many words to skip from `at` to reach the number of the whole.
    if ((words[at] == "de" || words[at] == "por") && words[at + 1] == "cada")
        return 2;
    if (words[at] == "out" && words[at + 1] == "of")
        return 2;
    // The forms below have a single word between the numbers, so the whole must start right behind
    // it.
    const auto all = words.number(at + 1);
    if (!all)
        return std::nullopt;
    // "31 of 92 leaflets", but "3 de 2024"
    const bool is_count = at > 0 && words.tokens[at - 1].figure && words.tokens[at + 1].figure &&
                          !words.is_year(at + 1) && all->value > 1;
    if ((words[at] == "of" || words[at] == "de") && is_count)
        return 1;
    // "5 por 1000" needs a power of ten from 100 up. "por ciento" and "por mil" look the same, as
    // "ciento" is 100 and "mil" is 1000, but they are units of percent and are kept out by the
    // last check.
    const bool is_power = all->value >= 100 && std::fmod(std::log10(all->value), 1) == 0;
    if ((words[at] == "per" || words[at] == "por") && is_power && !words.unit(at))
        return 1;
    const auto counted = words.unit(at + 1 + all->length);
    // "1 in 10" is a share, but "1 in 2024" and "2 in 3 days" are not. The check for more than 1
    // also keeps out "in a".
    if (words[at] == "in" && all->value > 1 && !words.is_year(at + 1) &&
        !(counted && counted->kind == UnitKind::TIME))
        return 1;
    return std::nullopt;
}

// By how much a part divides, and how many words its name has.
std::pair<double, std::size_t> divisor_at(const FigureWords& words, std::size_t at, bool is_part)
{
    constexpr std::tuple<std::string_view, std::string_view, double> PARTS[] = {
        {"tercer", "third", 3}, {"tercio", "thirds", 3}, {"cuart", "quarter", 4},
        {"quint", "fifth", 5},  {"sext", "sixth", 6},    {"decim", "tenth", 10}};
    // Matches beginnings, so "cuart" covers "cuarto", "cuartos" and "cuarta". A match alone is not
    // enough, because most of these words also tell an order: "tercera dosis".
    for (const auto& [spanish, english, divisor] : PARTS) {
        // "El cuarto de baño" is no quarter.
        if ((!words[at].starts_with(spanish) && !words[at].starts_with(english)) || words[at + 2] == "bano")
            continue;
        // With "parte" the fraction is certain, and both words are taken.
        if (words[at + 1] == "parte" || words[at + 1] == "partes")
            return {divisor, 2};
        // "un cuarto de hora" is a time, "a third dose" comes after the second.
        const bool has_whole = words[at + 1] == "of" || words[at + 1] == "menos" || words[at + 1] == "cada" ||
                               (words[at + 1] == "de" && !words.unit(at + 2)) ||
                               (words[at + 1] == "de" && is_people(words[at + 2]));
        if (words[at].starts_with("tercio") || has_whole || is_part)
            return {divisor, 1};
    }
    // A divisor of 0 can't be greater than a number above 0, so part_at takes it for no fraction.
    return {0, 0};
}

// "Dóblalo por la mitad", "en mitad de la carrera", "pasada la mitad del embarazo".
bool is_place(const FigureWords& words, std::size_t half)
{
    constexpr std::string_view AMID[] = {"a", "en", "de"};
    constexpr std::string_view TOWARDS[] = {"por", "hacia", "pasada", "pasado", "sobre", "desde"};
    return is_one_of(words.before(half), AMID) ||
           (words.before(half) == "la" && is_one_of(words.before(half, 2), TOWARDS));
}

}

std::optional<Part> part_at(const FigureWords& words, std::size_t at)
{
    if (words[at] == "mitad" && !is_place(words, at))
        return Part{50, 1};
    // Keeps out "half an hour" and "half hour", which are amounts of time.
    if (words[at] == "half" && words[at + 1] != "a" && words[at + 1] != "an" && words[at + 1] != "life" &&
        !words.unit(at + 1))
        return Part{50, 1};
    const bool is_article = words[at] == "la" || words[at] == "el";
    // An article stands for one part, so "la tercera parte" is 100 * 1 / 3 and takes 3 words. It
    // can't be the count before a whole, which is why that test leaves articles out.
    const auto number = is_article ? std::optional(ReadNumber{.value = 1, .length = 1}) : words.number(at);
    if (!number || number->value <= 0)
        return std::nullopt;
    std::size_t next = at + number->length;
    // "6 casos por cada 10.000 mujeres"
    if (is_people(words[next]) &&
        (words[next + 1] == "por" || words[next + 1] == "de" || words[next + 1] == "per"))
        ++next;
    // In "6 casos por cada 10.000 mujeres" the share is 100 * 6 / 10,000 = 0.06 % and takes 5
    // words: the 6, "casos", two joining words and the whole. A whole smaller than its part is no
    // share.
    if (const auto whole = whole_at(words, next); whole && !is_article)
        if (const auto all = words.number(next + *whole); all && all->value >= number->value)
            return Part{100 * number->value / all->value, next - at + *whole + all->length};
    // Steps over the hyphen of "two-thirds".
    const std::size_t name = next + (words[next] == "-" ? 1 : 0);
    // "one third had", "fell by a third", but "a third dose"
    const bool is_part = words.language == TextLanguage::ENGLISH &&
                         ((number->in_words && words[at] != "a") || words.before(at) == "by");
    const auto [divisor, length] = divisor_at(words, name, is_part);
    // "dos tercios" gives 100 * 2 / 3, about 66.7. A fraction of one or more is refused, so the
    // result stays below 100.
    return divisor > number->value ? std::optional(Part{100 * number->value / divisor, name + length - at})
                                   : std::nullopt;
}

// In the same part of the sentence.
static bool changes_before(const FigureWords& words, std::size_t at)
{
    // The limit by `at` keeps the unsigned places from running below the first token.
    constexpr std::size_t REACH = 6;
    for (std::size_t distance = 1; distance <= std::min(at, REACH); ++distance)
        if (const std::string_view before = words.before(at, distance);
            before == "." || before == "," || before == ";")
            return false;
        else if (tells_change(before))
            return true;
    return false;
}

AmountKind kind_of_share(const FigureWords& words, std::size_t at, std::size_t end)
{
    // "un 20 % mayores", but "nueve de cada diez mayores"
    const bool are_people = is_people(words[end]) || words[end] == "mayores" || words[end] == "menores";
    // "mayores" can mean older people or a greater amount. Right behind a "%" it is read as the
    // greater amount, so this must come before the test for people.
    if (is_one_of(words[end], DIFFERENCES) && (!are_people || words.before(end) == "%"))
        return CHANGE;
    if (are_people)
        return SHARE;
    // Steps over at most four small words to reach the one that tells what the share is of.
    std::size_t next = end;
    while (next < end + 4 && is_one_of(words[next], FEW_PASSED))
        ++next;
    // "reduce el riesgo un 14 % en personas mayores" tells where it does so.
    constexpr std::string_view WHERE[] = {"en", "in", "entre", "among"};
    // Has to come before the tests for people below, which would take those the change was seen in
    // for a share.
    const bool tells_where = is_one_of(words[end], WHERE) && changes_before(words, at);
    if (tells_where)
        return CHANGE;
    if (next > end && (is_people(words[next]) || words[next] == "mayores" || words[next] == "menores"))
        return SHARE;
    // Looks at two words, and the nearer one wins if one tells a change and the other people. A
    // comma ends the search.
    for (std::size_t near = next; near < next + 2 && words[near] != ","; ++near)
        if (tells_change(words[near]) || is_one_of(words[near], DIFFERENCES))
            return CHANGE;
        else if (is_people(words[near]))
            return SHARE;
    // "del 12 % al 8 %" tells where something stands.
    constexpr std::string_view LEVELS[] = {"al", "el", "in", "del", "to", "from"};
    const std::string_view article = words.before(at);
    // In "baja del 12 % al 8 %" both figures are levels. The search below may then pass the 12 on
    // its way back from the 8, and finding "baja" gives PERCENTAGE, not CHANGE.
    const bool tells_level = is_one_of(article, LEVELS);
    constexpr std::size_t REACH = 9;
    for (std::size_t distance = 1; distance <= std::min(at, REACH); ++distance) {
        const std::string_view before = words.before(at, distance);
        // Without a level, an earlier figure ends the search, because a change told before it
        // belongs to that figure. Unlike in changes_before, a comma does not.
        if (before == "." || before == ";" || before == "?" || before == "!" ||
            (words.tokens[at - distance].figure && !tells_level))
            break;
        if (tells_change(before))
            return tells_level ? PERCENTAGE : CHANGE;
    }
    // No change was found. "el 20 %" is then a share, while "del", "to" and "from" leave it open.
    return article == "al" || article == "el" || article == "in" ? SHARE : PERCENTAGE;
}

}
