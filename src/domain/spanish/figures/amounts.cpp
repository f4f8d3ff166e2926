/*
 * Reads the amounts in a text, such as doses, shares, ages and rates, and compares them with those
 * of a reference to find figures that it doesn't bear out. Reader walks the tokens from left to
 * right; at each place it tries a share, then phrases without a number, then a number with its
 * unit, and appends what it finds. An amount keeps the number as said and a value in a base unit,
 * days for times, with a rounding and, for rates, the days they refer to. The comparison works on
 * those values, so that differently worded figures can agree.
 */
#include "domain/spanish/figures/amounts.h"

#include "core/text.h"
#include "domain/spanish/figures/labels.h"
#include "domain/spanish/figures/shares.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor
{

namespace
{

using enum AmountKind;

// "a los 5 años" of follow-up is no age.
constexpr std::string_view COURSES[] = {"seguimiento", "tratamiento", "follow",
                                        "treatment",   "terapia",     "uso"};

// Reads one text once, as read() moves the result out. The reading methods take places in
// words.tokens and return the place to go on from; the same place means to go on with the next
// token. They ask words[...] for places behind the last token, as in words[at + 2], and count on
// an answer that matches no word.
class Reader
{
public:
    Reader(std::string_view text, TextLanguage language) : words(text, language) {}

    std::vector<Amount> read()
    {
        for (std::size_t at = 0; at < words.tokens.size();) {
            const std::size_t end = read_at(at);
            // Goes on by at least one token, or a place where nothing begins would be read
            // forever.
            at = std::max(end, at + 1);
        }
        return std::move(amounts);
    }

private:
    // Returns where to read on, or the same place when nothing begins there.
    std::size_t read_at(std::size_t at)
    {
        // Before the numbers, or "uno de cada tres" would be taken apart into a one and a three.
        if (const auto part = part_at(words, at))
            return add_share(at, at + part->length, *part);
        if (const std::size_t end = read_without_number(at); end > at)
            return end;
        const auto number = words.number(at);
        return number ? read_number(at, *number) : at;
    }

    // "el doble", "se duplica", "media hora", "año y medio", "once daily"
    std::size_t read_without_number(std::size_t at)
    {
        constexpr std::pair<std::string_view, double> TIMES[] = {
            {"doble", 2},  {"duplic", 2},  {"twice", 2}, {"double", 2},   {"doubl", 2},
            {"triple", 3}, {"triplic", 3}, {"tripl", 3}, {"halved", 0.5}, {"halves", 0.5}};
        // Ahead of TIMES, where "twice" means a rise by 100 %. The language is checked since the
        // Spanish "once" is eleven. "twice daily" becomes 2 times per 1 day.
        if (words.language == TextLanguage::ENGLISH && (words[at] == "once" || words[at] == "twice"))
            if (const double days = days_of_rate(at + 1); days > 0) {
                add(at, at + 1, MEASURE, words[at] == "once" ? 1 : 2, {UnitKind::TIMES, "vez"}).per_days =
                    days;
                return at + 1;
            }
        // "La triple vírica" is a vaccine.
        const bool is_name =
            (words[at].starts_with("triple") && words.before(at) != "el" && words.before(at) != "al") ||
            (words[at] == "duplicado" && words.before(at) == "por");
        for (const auto& [beginning, times] : TIMES)
            if (!is_name && words[at].starts_with(beginning) && words[at + 1] != "blind" &&
                words[at + 2] != "blind") {
                // A factor is kept as a change in percent: "el doble" is |2 - 1| * 100 = 100,
                // "halved" is 50. So it can be compared with a rise or fall told in percent.
                add(at, at + 1, CHANGE, times, {UnitKind::PERCENT, "%"}).value = std::abs(times - 1) * 100;
                return at + 1;
            }
        // "un cuarto de comprimido"
        if ((words[at] == "un" || words[at] == "medio") && words[at + 1] == "cuarto" && words[at + 2] == "de")
            if (const auto whole = words.unit(at + 3);
                whole && (whole->kind == UnitKind::DOSE || whole->kind == UnitKind::TIME)) {
                add(at, at + 3 + whole->length, MEASURE, words[at] == "un" ? 0.25 : 0.125, *whole);
                return at + 3 + whole->length;
            }
        const bool is_half = words[at] == "medio" || words[at] == "media" || words[at] == "half";
        // "half an hour", "every half hour"
        const bool has_article = words[at] == "half" && (words[at + 1] == "an" || words[at + 1] == "a");
        // Where the unit should stand: one token on in "media hora", two in "half an hour", and at
        // itself without a half, which the call of read_one_time below relies on.
        const std::size_t counted = at + (is_half ? 1 : 0) + (has_article ? 1 : 0);
        const auto found = words.unit(counted);
        if (!found || found->kind == UnitKind::PEOPLE || found->kind == UnitKind::PERCENT)
            return at;
        const std::size_t end = counted + found->length;
        if (is_half) {
            add(at, end, MEASURE, 0.5, *found);
            return end;
        }
        // "año y medio", "litro y medio"
        if (has_half(end)) {
            if (is_repeated(at))
                add_rate(at, end + 2, 1.5, *found);
            else
                add(at, end + 2, MEASURE, 1.5, *found);
            return end + 2;
        }
        return read_one_time(at);
    }

    // "al año", "cada semana": how often, or after how long. Both are said so often that they are no figures.
    std::size_t read_one_time(std::size_t at)
    {
        constexpr std::string_view BEFORE[] = {"al", "cada", "por", "per", "every", "la"};
        const auto time = words.unit(at);
        if (!time || time->kind != UnitKind::TIME || !is_one_of(words.before(at), BEFORE))
            return at;
        // Loose amounts are not asked for when a text is checked, but in a reference they still
        // count: "al día" there bears out "una vez al día".
        add(at, at + 1, MEASURE, 1, *time).is_loose = true;
        Amount& rate = add(at, at + 1, MEASURE, 1, {UnitKind::TIMES, "vez"});
        rate.per_days = time->factor;
        rate.is_loose = true;
        return at + 1;
    }

    bool is_repeated(std::size_t at) const
    {
        return words.before(at) == "cada" || words.before(at) == "every";
    }

    // "cada 8 horas" is three times a day.
    void add_rate(std::size_t at, std::size_t end, double number, const Unit& time)
    {
        // Starts at the word before, so is_repeated(at) must hold. For "cada 8 horas" per_days is
        // 8 / 24 = 1/3, and value / per_days gives 3, the same as for "tres veces al día".
        Amount& amount = add(at - 1, end, MEASURE, number, {UnitKind::TIMES, "vez"});
        amount.value = 1;
        amount.per_days = number * time.factor;
    }

    bool has_half(std::size_t at) const
    {
        return words[at] == "y" && (words[at + 1] == "medio" || words[at + 1] == "media");
    }

    // Gathers one amount in steps that move end on: a half or a fraction, then the unit. Their
    // order matters, as each step looks at the words from end on, and number has to be complete
    // before it is stored.
    std::size_t read_number(std::size_t at, const ReadNumber& read)
    {
        ReadNumber number = read;
        std::size_t end = at + number.length;
        // Labels come first, so that the parts of a telephone number or of a time of day aren't
        // read as separate counts.
        if (const std::size_t label_end = end_of_label(words, at, end); label_end > at) {
            add(at, label_end, LABEL, number.value, {}).is_loose = number.in_words;
            return label_end;
        }
        if (has_half(end) || (words[end] == "and" && words[end + 1] == "a" && words[end + 2] == "half")) {
            number.value += 0.5;
            end += words[end] == "and" ? 3 : 2;
        }
        // "1/2 comprimido"
        constexpr double MOST_PARTS = 4;
        // "1/2 comprimido" gives 1 / 2 = 0.5. It takes a unit of dose or time behind it, and a
        // numerator smaller than a denominator of at most 4, so "120/80" is no fraction.
        if (words[end] == "/" && end + 1 < words.tokens.size())
            if (const auto parts = words.number(end + 1);
                parts && number.value < parts->value && parts->value <= MOST_PARTS)
                if (const auto whole = words.unit(end + 1 + parts->length);
                    whole && (whole->kind == UnitKind::DOSE || whole->kind == UnitKind::TIME)) {
                    number.value /= parts->value;
                    end += 1 + parts->length;
                }
        // "three or more times a day"
        if ((words[end] == "or" || words[end] == "o") &&
            (words[end + 1] == "more" || words[end + 1] == "mas") && words.unit(end + 2))
            end += 2;
        // A hyphen is stepped over only with a unit right behind it, as in "10-day"; otherwise it
        // may join a range, which shared_unit looks at.
        auto found = words.unit(end + (words[end] == "-" ? 1 : 0));
        if (found) {
            end += found->length + (words[end] == "-" ? 1 : 0);
            // "Dos horas y media" has its half behind the unit and becomes 2.5.
            if (found->kind != UnitKind::PEOPLE && found->kind != UnitKind::PERCENT && has_half(end)) {
                number.value += 0.5;
                end += 2;
            }
            // "tres cuartos de hora" is read with its parts; "mg/dl" and "10 mg/kg" measure something else.
        } else {
            // Here end stays where it is: the unit belongs to the next number, which is read in
            // its own turn.
            found = shared_unit(end);
        }
        if (!found)
            found = words.people_near(end);
        // "60 por minuto"
        if (!found && words[end] == "por" && words.unit(end + 1) && days_of_rate(end) > 0)
            found = Unit{UnitKind::TIMES, "vez", 1, 0};
        // Tested after the halves are added, so that "un año y medio", with 1.5, is no mere
        // article.
        const bool is_article = number.in_words && number.value == 1 && number.length == 1;
        if (found && found->kind == UnitKind::PERCENT) {
            Amount& amount = add(at, end, kind_of_share(words, at, end), number.value, *found);
            amount.rounding = number.rounding * found->factor;
            return end;
        }
        // "Tres veces" with a word of DIFFERENCES behind it is kept as |3 - 1| * 100 = 200 %, like
        // "el triple".
        if (found && found->kind == UnitKind::TIMES && is_one_of(words[end], DIFFERENCES)) {
            add(at, end, CHANGE, number.value, {UnitKind::PERCENT, "%"}).value =
                std::abs(number.value - 1) * 100;
            return end;
        }
        const double per_days = found && found->kind != UnitKind::PEOPLE ? days_of_rate(end) : 0;
        // Returning at, even if a loose amount was added, lets read() go on with the next token:
        // in "un 20 %" the article is passed over and 20 is read.
        if (is_article && !(found && counts_with_article(at, *found, per_days))) {
            if (found && found->kind != UnitKind::PEOPLE)
                add(at, end, MEASURE, number.value, *found).is_loose = true;
            return at;
        }
        // Where a unit is empty, has_same_value compares the bare numbers, so the 65 of "mayores
        // de 65" can agree with "65 años".
        if (!found) {
            Amount& amount = add(at, end, is_age(at, end, found) ? AGE : COUNT, number.value, {});
            amount.rounding = number.rounding;
            amount.is_loose = number.in_words;
            return end;
        }
        const bool is_time = found->kind == UnitKind::TIME;
        // "Cada diez minutos de pantalla" counts the minutes.
        if (is_time && words[end] != "de" && is_repeated(at)) {
            add_rate(at, end, number.value, *found);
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
        // For "mg/día" per_days is above 0, as the slash already told the rate. Otherwise the
        // divisor joins the name of the unit, and value and rounding are both divided by its
        // factor to stay on one scale; number remains as said.
        if (words[end] == "/" && found->kind == UnitKind::MEASURE && per_days == 0)
            if (const auto divisor = words.unit(end + 1)) {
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
            // From an hour up, except a single day: "una hora" and "un año" count by themselves,
            // "un día" and "un minuto" need a word like "durante" before them.
            const bool is_long = unit.factor >= 1.0 / 24 && unit.factor != 1;
            return (is_long && words.language == TextLanguage::SPANISH && words[at] != "uno") ||
                   is_one_of(words.before(at), BEFORE_TIMES) || words[at] == "one";
        }
        return per_days > 0 || unit.kind == UnitKind::MEASURE;
    }

    // The "10" of "10 a 20 mg" and of "10 or 20 mg" is told in the same unit.
    std::optional<Unit> shared_unit(std::size_t at) const
    {
        constexpr std::string_view JOINTS[] = {"-",  "–",   "a",  "y", "o", "u",
                                               "to", "and", "or", "/", ",", "al"};
        if (!is_one_of(words[at], JOINTS))
            return std::nullopt;
        std::size_t next = at + 1;
        // Steps over articles, as in "entre los 10 y los 20 años".
        while (words[next] == "el" || words[next] == "los" || words[next] == "las" || words[next] == "o" ||
               words[next] == "or")
            ++next;
        const auto number = words.number(next);
        // "Desde los 65, dos dosis"
        const bool are_apart = words[at] == "," && number && words.tokens[at - 1].figure && number->in_words;
        // A number of one or less lends no unit, as "un" may be a mere article.
        return number && number->value > 1 && !are_apart ? words.unit(next + number->length) : std::nullopt;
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
        // Looks at five tokens at most, which is enough to reach "al día" in "400 mg de ibuprofeno
        // al día". Another figure, a number above one or punctuation ends the search, since a rate
        // behind it belongs to something else: in "400 mg cada 8 horas" the 8 stops it, and the
        // interval is read as a rate of its own.
        for (std::size_t next = at; next < std::min(at + REACH, words.tokens.size()); ++next) {
            for (const auto& [spanish, english, days] : RATES)
                if (words[next].starts_with(spanish) || words[next] == english)
                    return days;
            if (is_one_of(words[next], PER)) {
                const auto time = words.unit(next + 1 + (words[next + 1] == "la" ? 1 : 0));
                if (time && time->kind == UnitKind::TIME)
                    return time->factor;
            }
            if (words.tokens[next].figure || words[next] == "," || words[next] == "." || words[next] == ";" ||
                words[next] == "(")
                break;
            const auto another = words.number(next);
            if (another && another->value > 1)
                break;
        }
        return 0;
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
        // The words behind decide first: "65 years or older" is an age by "older", the second
        // token behind the unit.
        for (std::size_t next = end; next < end + 3; ++next)
            if (is_one_of(words[next], AFTER))
                return true;
        if (words.before(at) == "los" && words.before(at, 2) == "a") {
            for (std::size_t next = end; next < end + 3; ++next)
                if (is_one_of(words[next], COURSES))
                    return false;
            // Only units of more than 300 days count here: "a los 5 años" is an age, "a los 3
            // meses" is not.
            return counted && counted->factor > 300;
        }
        // "bebés de 6 meses" are that old, "adults over 12 weeks" were watched.
        const bool is_long =
            counted && (counted->factor > 300 || (counted->factor > 30 && words.before(at) == "de"));
        constexpr std::size_t REACH = 8;
        bool is_joined = false;
        // Walks back over figures and joining words until something decides. A word of BEFORE
        // makes it an age at once; a word for people does so if something stood between and the
        // unit is long; other words end the search. For the 5 of "niños de 2 a 5 años" it passes
        // "a", "2" and "de" and stops at the people.
        for (std::size_t distance = 1; distance <= std::min(at, REACH); ++distance) {
            const std::string_view before = words.before(at, distance);
            if (is_one_of(before, BEFORE))
                return true;
            if (is_people(before))
                return is_joined && is_long;
            if (!words.tokens[at - distance].figure && !is_one_of(before, BETWEEN))
                return false;
            is_joined = true;
        }
        return false;
    }

    std::size_t add_share(std::size_t at, std::size_t end, const Part& part)
    {
        // "la mitad de infartos" compares, "la mitad de los infartos" counts.
        constexpr std::string_view WHOLES[] = {"los",      "las",   "la",    "el",   "quienes", "nuestros",
                                               "nuestras", "the",   "all",   "cada", "esos",    "esas",
                                               "estos",    "estas", "todos", "todas"};
        const bool is_compared =
            words[end] == "de" && !is_one_of(words[end + 1], WHOLES) && !is_people(words[end + 1]);
        // "A la mitad", "la mitad menos" and "half as" tell how far something changed, not which
        // part of a group is meant. The "a" may stand one or two words before the share.
        const bool is_level = is_compared ||
                              (at > 2 && (words.before(at) == "a" || words.before(at, 2) == "a")) ||
                              words[end] == "menos" || words[end] == "as";
        const AmountKind kind = kind_of_share(words, at, end);
        Amount& amount = add(at, end,
                             is_level && kind != SHARE ? CHANGE
                             : kind == PERCENTAGE      ? SHARE
                                                       : kind,
                             part.percent, {UnitKind::PERCENT, "%"});
        // Who says "uno de cada tres" counts roughly.
        constexpr double ROUGH = 0.1;
        constexpr double MOST = 3.5;
        // "Uno de cada tres" is 33.3 % with a rounding of 3.3, so 31 % still agrees; for a half, 5
        // is cut to 3.5.
        amount.rounding = std::min(MOST, part.percent * ROUGH);
        return end;
    }

    // Sets value to number * unit.factor, which some callers then overwrite. The reference points
    // into amounts and holds only until the next add, which may move them. end must be above at,
    // and the tokens up to it must exist.
    Amount& add(std::size_t at, std::size_t end, AmountKind kind, double number, const Unit& unit)
    {
        const std::size_t start = words.tokens[at].start;
        const std::size_t behind = words.tokens[end - 1].end;
        return amounts.emplace_back(Amount{.kind = kind,
                                           .text = std::string(words.text.substr(start, behind - start)),
                                           .start = start,
                                           .end = behind,
                                           .number = number,
                                           .value = number * unit.factor,
                                           .unit = std::string(unit.name)});
    }

    FigureWords words;
    std::vector<Amount> amounts;
};

bool is_percent(const Amount& amount)
{
    return amount.unit == "%";
}

// "91 123 45 67" becomes "911234567", so that labels agree however they are spaced.
std::string digits_of(std::string_view text)
{
    std::string digits;
    std::ranges::copy_if(text, std::back_inserter(digits),
                         [](char character) { return text::is_digit(character); });
    return digits;
}

}

std::vector<Amount> read_amounts(std::string_view text, TextLanguage language)
{
    return Reader(text, language).read();
}

// The tolerance comes from amount alone; the rounding of known isn't used. So swapping the two can
// change the answer, and the reference goes first.
bool has_same_value(const Amount& known, const Amount& amount)
{
    constexpr double TINY = 1e-6;
    if (is_percent(known) != is_percent(amount))
        return false;
    // "91 123 45 67" and "10:30" are more than their first number.
    if (known.kind == LABEL || amount.kind == LABEL)
        if (const std::string digits = digits_of(known.text), others = digits_of(amount.text);
            !digits.empty() && !others.empty())
            return digits == others;
    if (known.unit.empty() || amount.unit.empty())
        return std::abs(known.number - amount.number) < TINY;
    if (known.unit != amount.unit)
        return false;
    // "14 a la semana" and "2 al día" both come to 2. If one side has no rate, the plain values
    // are compared, so "400 mg" agrees with "400 mg al día".
    const bool have_rates = known.per_days > 0 && amount.per_days > 0;
    const double one = have_rates ? known.value / known.per_days : known.value;
    const double other = have_rates ? amount.value / amount.per_days : amount.value;
    // Nobody means other times by "tres meses" and "doce semanas".
    constexpr double WEEK = 7;
    // Three months, about 91 days, and twelve weeks, 84, are 7 apart; 9 % of 84 is 7.56, so they
    // agree.
    constexpr double LIKE = 0.09;
    const bool are_long = amount.unit == "día" && one >= WEEK && other >= WEEK;
    // The same ratio of number to value means that both were told in the same unit. Then only the
    // rounding of amount is allowed, so "11 semanas" and "12 semanas" differ although they lie
    // within 9 %.
    const bool are_told_alike =
        std::abs(known.number * amount.value - amount.number * known.value) < TINY * other;
    // Nor does "media hora" mean thirty minutes sharp.
    constexpr double HALF = 0.15;
    // For "media hora" 15 % is 4.5 minutes: 26 minutes agree with it, 35 don't.
    const bool is_half = amount.unit == "día" && amount.number == 0.5;
    const double reach = are_told_alike ? amount.rounding
                         : is_half      ? HALF * other
                         : are_long     ? LIKE * other
                                        : 0;
    // A thousandth is granted in all cases, for converted values that don't meet exactly.
    return std::abs(one - other) <= reach + 1e-3 * other + TINY;
}

bool bears_out(const Amount& known, const Amount& amount)
{
    // That 20 % of the patients had something doesn't bear out a fall by 20 %, though the values
    // are equal. Other kinds may bear each other out.
    const bool are_mixed =
        (known.kind == SHARE && amount.kind == CHANGE) || (known.kind == CHANGE && amount.kind == SHARE);
    return !are_mixed && has_same_value(known, amount);
}

// Stricter than unsupported_figures, as it goes by bears_out. An amount that occurs twice is
// returned twice.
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

std::vector<std::string> unsupported_figures(std::string_view text, std::string_view reference)
{
    return unsupported_figures(text, read_amounts(reference));
}

// Goes by has_same_value and not by bears_out, so here a change can support a share. The wordings
// come in the order of the text, each of them once.
std::vector<std::string> unsupported_figures(std::string_view text, const std::vector<Amount>& reference)
{
    std::vector<std::string> unsupported;
    for (const Amount& amount : read_amounts(text)) {
        const auto is_known = [&](const Amount& known) { return has_same_value(known, amount); };
        if (!amount.is_loose && std::ranges::none_of(reference, is_known) &&
            std::ranges::find(unsupported, amount.text) == unsupported.end())
            unsupported.push_back(amount.text);
    }
    return unsupported;
}

}
