#include "domain/spanish/rewritings/changed_figures.h"

#include <algorithm>
#include <cmath>

namespace vellamor::compared
{

namespace
{

using Amounts = std::vector<Amount>;

constexpr double TINY = 1e-6;
constexpr std::string_view TIME = "día";
constexpr std::string_view TIMES = "vez";
constexpr std::string_view PERCENT = "%";

bool are_near(double one, double other, double share)
{
    return std::abs(one - other) <= share * std::max(std::abs(one), std::abs(other)) + TINY;
}

// "Cada ocho horas" is three times a day, and what lasts four hours is taken every four.
bool are_one_rhythm(const Amount& time, const Amount& times)
{
    constexpr double LIKE = 0.09;
    return time.unit == TIME && times.unit == TIMES && time.per_days == 0 && times.per_days > 0 &&
           are_near(time.value, times.per_days / times.value, LIKE);
}

// "Cada quince días" is every other week.
bool are_as_often(const Amount& one, const Amount& other)
{
    constexpr double LIKE = 0.09;
    constexpr double WEEK = 7;
    return one.unit == TIMES && other.unit == TIMES && one.per_days >= WEEK && other.per_days >= WEEK &&
           are_near(one.per_days / one.value, other.per_days / other.value, LIKE);
}

// "Cuatro raciones por semana" are eaten four times.
bool are_as_many(const Amount& one, const Amount& other)
{
    return one.unit == TIMES && one.per_days > 0 && one.per_days == other.per_days &&
           are_near(one.number, other.number, 0);
}

// "Una cucharadita" has five millilitres, "medio vaso" 100 or 125.
bool are_one_measure(const Amount& spoons, const Amount& volume)
{
    constexpr std::tuple<std::string_view, double, double> SIZES[] = {
        {"cucharada", 5, 15}, {"vaso", 200, 250}, {"taza", 200, 250}};
    return volume.unit == "ml" && std::ranges::any_of(SIZES, [&](const auto& size) {
               const auto& [unit, least, most] = size;
               return spoons.unit == unit && volume.value >= least * spoons.number - TINY &&
                      volume.value <= most * spoons.number + TINY;
           });
}

// "24 horas, o 48" may be told as two days, and "3 gramos, o 2" as 2.000 milligrams: the unit stands
// elsewhere.
bool has_unit_elsewhere(const Amount& bare, const Amount& other)
{
    constexpr double HOUR = 1.0 / 24;
    constexpr double THOUSAND = 1000;
    const auto is = [&](double value) { return are_near(bare.number, value, 0); };
    if (!bare.unit.empty() || bare.number <= 1)
        return false;
    return (other.unit.empty() && (is(other.number * THOUSAND) || is(other.number / HOUR))) ||
           (other.unit == TIME &&
            (is(other.value) || is(other.value / HOUR) || is(other.value / HOUR * 60))) ||
           (other.unit == TIMES && other.number == 1 && is(other.per_days / HOUR * 60));
}

// What costs a fifth costs 80 % less.
bool are_complements(const Amount& change, const Amount& share)
{
    return change.kind == AmountKind::CHANGE && share.kind == AmountKind::SHARE &&
           are_near(change.value + share.value, 100, 0);
}

// "A las diez" isn't ten hours.
bool is_hour_of_day(const Amount& label, const Amount& time)
{
    return label.kind == AmountKind::LABEL && label.unit.empty() && time.kind != AmountKind::LABEL &&
           time.unit == TIME;
}

}

bool are_same(const Amount& one, const Amount& other)
{
    if (is_hour_of_day(one, other) || is_hour_of_day(other, one))
        return false;
    const auto says = [](const Amount& known, const Amount& amount) {
        return has_same_value(known, amount) || are_one_rhythm(known, amount) || are_as_many(known, amount) ||
               are_one_measure(known, amount) || has_unit_elsewhere(known, amount) ||
               are_complements(known, amount);
    };
    return says(one, other) || says(other, one) || are_as_often(one, other);
}

namespace
{

bool may_be_same(const Amount& one, const Amount& other)
{
    const bool is_open = one.unit.empty() || other.unit.empty() || one.kind == AmountKind::AGE ||
                         other.kind == AmountKind::AGE;
    return is_open && std::abs(one.number - other.number) < TINY;
}

// Who says "de cinco a siete días" says six too.
bool is_within_range(const Amount& amount, const Amounts& others)
{
    constexpr std::size_t BETWEEN = std::string_view(" a ").size();
    return std::ranges::adjacent_find(others, [&](const Amount& least, const Amount& most) {
               return most.start >= least.end && most.start - least.end <= BETWEEN &&
                      (least.unit.empty() || least.unit == most.unit) && least.number < amount.number &&
                      amount.number < most.number && (amount.unit.empty() || amount.unit == most.unit);
           }) != others.end();
}

// "Una fruta", "las dos manos", "el tercer día": may be no figure at all.
bool is_weak(const Amount& amount)
{
    constexpr double FEW = 3;
    const bool has_digits = amount.text.find_first_of("0123456789") != amount.text.npos;
    return amount.is_loose || (!has_digits && amount.number <= FEW && amount.unit != PERCENT);
}

// "Dos comprimidos", "tres días", "dos veces al día": told in words, they are figures all the same.
bool has_measure(const Amount& amount)
{
    return amount.per_days > 0 || (!amount.is_loose && !amount.unit.empty() && amount.unit != TIMES &&
                                   amount.kind != AmountKind::COUNT);
}

// "Dos controles al año": the "año" alone is no figure, though "doce meses" may say the same.
bool counts(const Amount& amount)
{
    const bool is_bare = amount.number == 1 && amount.text.find(' ') == amount.text.npos &&
                         amount.text.find_first_of("0123456789") == amount.text.npos;
    return amount.kind != AmountKind::LABEL && !(is_bare && (amount.unit == TIME || amount.unit == TIMES));
}

// By how much it multiplies: "diez veces", "ocho pastillas", "dos latas", "la mitad". 1 if it doesn't.
double factor_of(const Amount& amount)
{
    constexpr double MOST_TIMES = 10;
    constexpr std::string_view COUNTED[] = {"comprimido", "sobre", "dosis", "inhalación"};
    if (amount.unit == PERCENT)
        return amount.number > MOST_TIMES ? amount.number / 100 : amount.number;
    const bool is_counted = std::ranges::find(COUNTED, amount.unit) != std::end(COUNTED);
    return is_counted || (amount.unit.empty() && amount.is_loose) ? amount.number : 1;
}

bool is_product(const Amount& result, const Amount& part, const Amount& factor)
{
    const double times = factor_of(factor);
    return times != 1 && result.unit == part.unit && !result.unit.empty() && result.unit != PERCENT &&
           are_near(result.value, part.value * times, 0);
}

// "Ocho pastillas de medio gramo" are four grams, "diez veces más" than 0,4 mg is 4 mg, and who goes from
// five to fifteen kilometres trebles them.
void drop_what_is_reckoned(Amounts& figures, const Amounts& others, const Amounts& only_others)
{
    std::vector<const Amount*> reckoned;
    const auto told = [&](const Amount& figure) {
        for (const Amount& part : others) {
            for (const Amount& factor : only_others)
                if (is_product(figure, part, factor))
                    return true;
            for (const Amount& whole : others)
                if (figure.unit == PERCENT && is_product(whole, part, figure))
                    return true;
        }
        return false;
    };
    for (const Amount& figure : figures) {
        if (told(figure))
            reckoned.push_back(&figure);
        for (const Amount& factor : figures)
            for (const Amount& whole : only_others)
                if (is_product(whole, figure, factor)) {
                    reckoned.push_back(&figure);
                    reckoned.push_back(&factor);
                }
    }
    Amounts left;
    for (const Amount& figure : figures)
        if (std::ranges::find(reckoned, &figure) == reckoned.end())
            left.push_back(figure);
    figures = std::move(left);
}

// "De cada veinte personas, una lo tiene" are 5 %. Takes the figures that only one of the texts has, and all
// of the other text with those that only that one has.
void drop_counted_shares(Amounts& figures, const Amounts& others, Amounts& only_others)
{
    const auto is_count = [](const Amount& amount) { return amount.kind == AmountKind::COUNT; };
    std::erase_if(figures, [&](const Amount& share) {
        const auto whole = std::ranges::find_if(others, [&](const Amount& all) {
            const double part = share.value * all.number / 100;
            return is_count(all) && all.number > 1 &&
                   (are_near(part, 1, 0) || std::ranges::any_of(others, [&](const Amount& some) {
                        return is_count(some) && are_near(part, some.number, 0);
                    }));
        });
        if (share.unit != PERCENT || whole == others.end())
            return false;
        std::erase_if(only_others, [&](const Amount& amount) { return amount.start == whole->start; });
        return true;
    });
}

struct Pair {
    std::size_t lost = 0;
    std::size_t added = 0;
    // What may be the same goes first, then what has the same unit or number, then what stands in the same
    // place.
    std::tuple<bool, bool, bool, bool, double> distance;
};

double place_in(const Amounts& amounts, const Amount& amount)
{
    return static_cast<double>(amount.start) / static_cast<double>(amounts.back().end);
}

// "Diez minutos" may have become "diez días" or "dos horas", but hardly "dos años".
bool may_have_become(const Amount& one, const Amount& other)
{
    // "Para un segundo" tells no time.
    if ((one.is_loose && one.number == 1) || (other.is_loose && other.number == 1))
        return false;
    constexpr double FAR = 500;
    const auto [less, more] = std::minmax(one.value, other.value);
    return std::abs(one.number - other.number) < TINY ||
           (one.unit == other.unit && (one.unit != TIME || more <= FAR * less));
}

}

ChangedFigures compare_figures(const std::vector<Amount>& original, const std::vector<Amount>& variant)
{
    const auto only_in = [](const Amounts& amounts, const Amounts& others) {
        Amounts own;
        std::ranges::copy_if(amounts, std::back_inserter(own), [&](const Amount& amount) {
            return counts(amount) && !is_within_range(amount, others) &&
                   std::ranges::none_of(others, [&](const Amount& other) { return are_same(amount, other); });
        });
        return own;
    };
    const Amounts all_lost = only_in(original, variant);
    const Amounts all_added = only_in(variant, original);
    Amounts lost = all_lost;
    Amounts added = all_added;
    drop_what_is_reckoned(lost, variant, all_added);
    drop_what_is_reckoned(added, original, all_lost);
    drop_counted_shares(lost, variant, added);
    drop_counted_shares(added, original, lost);

    std::vector<Pair> pairs;
    for (std::size_t from = 0; from < lost.size(); ++from)
        for (std::size_t to = 0; to < added.size(); ++to) {
            const Amount& one = lost[from];
            const Amount& other = added[to];
            if ((is_weak(one) && is_weak(other) && !has_measure(one)) || !may_have_become(one, other))
                continue;
            pairs.push_back(
                {from,
                 to,
                 {!may_be_same(one, other), is_weak(other), one.unit != other.unit,
                  one.number != other.number, std::abs(place_in(original, one) - place_in(variant, other))}});
        }
    std::ranges::sort(pairs, {}, &Pair::distance);

    ChangedFigures figures;
    std::vector<bool> is_lost_paired(lost.size());
    std::vector<bool> is_added_paired(added.size());
    for (const Pair& pair : pairs) {
        if (is_lost_paired[pair.lost] || is_added_paired[pair.added])
            continue;
        is_lost_paired[pair.lost] = is_added_paired[pair.added] = true;
        if (!may_be_same(lost[pair.lost], added[pair.added]))
            figures.changed.emplace_back(lost[pair.lost], added[pair.added]);
    }
    for (std::size_t at = 0; at < lost.size(); ++at)
        if (!is_lost_paired[at] && !is_weak(lost[at]))
            figures.missing.push_back(std::move(lost[at]));
    for (std::size_t at = 0; at < added.size(); ++at)
        if (!is_added_paired[at] && !is_weak(added[at]))
            figures.added.push_back(std::move(added[at]));
    return figures;
}

}
